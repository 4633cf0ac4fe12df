import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { TextField } from './fields';

interface KeptFieldProps {
  label: string;
  /** What is stored. */
  value: string;
  onKeep: (text: string) => unknown;
  isFigure?: boolean;
  placeholder?: string;
}

/** A field of the settings: what is typed is stored when the field is left, or on Enter, and is marked then. */
export function KeptField({ value, onKeep, ...rest }: KeptFieldProps) {
  const [typed, type] = useState<string | null>(null);
  const keep = (): void => {
    if (typed !== null && typed !== value) void onKeep(typed);
    type(null);
  };
  // A tapped button leaves the cursor where it is, but must find what was typed.
  const keepBefore = useEffectEvent((event: PointerEvent) => event.target !== document.activeElement && keep());
  const entered = useRef<HTMLInputElement>(null);
  const enter = ({ key, currentTarget }: KeyboardEvent<HTMLInputElement>): void => {
    if (key !== 'Enter') return;
    keep();
    entered.current = currentTarget;
  };
  const mark = useEffectEvent((shown: string) => typed === null && entered.current === document.activeElement && entered.current?.setSelectionRange(0, shown.length));
  const shown = typed ?? value;
  // What was stored comes later, and may be another number than was typed.
  useEffect(() => void mark(shown), [shown]);
  const isTyping = typed !== null;
  useEffect(() => {
    if (!isTyping) return;
    document.addEventListener('pointerdown', keepBefore, true);
    return () => document.removeEventListener('pointerdown', keepBefore, true);
  }, [isTyping]);
  return <TextField {...rest} inputRef={allowSystemKeyboard} value={typed ?? value} onChange={type} onBlur={keep} onKeyDown={enter} />;
}
