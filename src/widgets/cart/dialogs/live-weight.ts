import { reaction } from 'mobx';
import { useEffect, useRef } from 'react';
import { TillScale } from '../../../services/scales/till-scale';
import { shared } from '../../../utils/registry';
import type { NumberEntry } from '../../kit/number-entry';
import { useKeys } from '../../shell/keys/keyboard';

interface LiveWeight {
  follow: () => void;
  /** The keys of the entry that the scale writes into: each of them stops it first. */
  keysOf: (entry: NumberEntry) => NumberEntry['keys'];
}

/**
 * Follows the scale: `onWeight` is given kilograms, at once and with every change, until a key was pressed. What is
 * typed must not be written over; `follow` begins anew.
 */
export function useLiveWeight(onWeight: (kilograms: number) => void): LiveWeight {
  const latest = useRef(onWeight);
  const end = useRef<(() => void) | null>(null);
  useEffect(() => {
    latest.current = onWeight;
  });
  const stop = () => {
    end.current?.();
    end.current = null;
  };
  const follow = () => {
    stop();
    const read = () => (shared(TillScale).isConnected ? shared(TillScale).weight : null);
    end.current = reaction(read, (weight) => weight !== null && latest.current(weight), { fireImmediately: true });
  };
  // A scanned code that was no weight has stopped it like any other key.
  useKeys(() => false, { remember: () => (end.current ? follow : () => undefined) });
  const first = useRef(follow);
  useEffect(() => {
    first.current();
    return () => end.current?.();
  }, []);
  const stopping =
    <Keys extends unknown[], Answer>(press: (...keys: Keys) => Answer) =>
    (...keys: Keys): Answer => {
      stop();
      return press(...keys);
    };
  const keysOf = ({ keys }: NumberEntry): NumberEntry['keys'] => ({
    ...keys,
    onNumberPressed: stopping(keys.onNumberPressed),
    onDotPressed: stopping(keys.onDotPressed),
    onBackspacePressed: stopping(keys.onBackspacePressed),
    onClearPressed: stopping(keys.onClearPressed),
  });
  return { follow, keysOf };
}
