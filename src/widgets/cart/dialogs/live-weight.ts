import { reaction } from 'mobx';
import { useEffect, useRef } from 'react';
import { TillScale } from '../../../services/scales/till-scale';
import { shared } from '../../../utils/registry';

/**
 * Follows the scale: `onWeight` is given kilograms, at once and with every change, until a key was pressed. What is
 * typed must not be written over; `follow` begins anew.
 */
export function useLiveWeight(onWeight: (kilograms: number) => void): { follow: () => void; stop: () => void } {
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
    if (!shared(TillScale).isConnected) return;
    end.current = reaction(() => shared(TillScale).weight, (weight) => latest.current(weight), { fireImmediately: true });
  };
  const first = useRef(follow);
  useEffect(() => {
    first.current();
    return () => end.current?.();
  }, []);
  return { follow, stop };
}
