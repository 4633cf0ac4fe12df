import { useEffect, useRef } from 'react';

const longPress = 500;

interface Presses {
  onPointerDown: () => void;
  onPointerUp: () => void;
  onPointerLeave: () => void;
  onPointerCancel: () => void;
  onClick: () => void;
}

/** For a button that does one thing at a tap and another at a press that lasts: each press does one of them. */
export function useLongPress(onTap: () => void, onLongPress: () => void): Presses {
  const timer = useRef(0);
  const wasLong = useRef(false);
  const end = (): void => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);
  const begin = (): void => {
    end();
    wasLong.current = false;
    timer.current = window.setTimeout(() => {
      wasLong.current = true;
      onLongPress();
    }, longPress);
  };
  const tap = (): void => {
    end();
    if (!wasLong.current) onTap();
    wasLong.current = false;
  };
  return { onPointerDown: begin, onPointerUp: end, onPointerLeave: end, onPointerCancel: end, onClick: tap };
}
