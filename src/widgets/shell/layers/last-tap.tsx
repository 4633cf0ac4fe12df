import { useState } from 'react';
import { createPortal } from 'react-dom';
import styles from './layers.module.css';

type Tap = Pick<PointerEvent, 'clientX' | 'clientY' | 'timeStamp'>;

let lastTap: Tap | null = null;

export const noteTap = ({ clientX, clientY, timeStamp }: Tap): void => void (lastTap = { clientX, clientY, timeStamp });

const switches = '[aria-pressed], [aria-checked], [aria-selected], [type=checkbox]';

let lastClick: { on: Element | null; at: number } | null = null;

/**
 * The second half of a double tap would switch back what the first has switched. A button within a row that can be chosen is no
 * switch; what is clicked by its label is clicked itself right after; keys count each time.
 */
export function refuseSecondClick(event: MouseEvent): void {
  const on = (event.target as Element).closest(`button, input, label, ${switches}`);
  if (!event.detail || on instanceof HTMLLabelElement) return;
  if (!on?.matches(switches) || on !== lastClick?.on || event.timeStamp - lastClick.at >= 500) return void (lastClick = { on, at: event.timeStamp });
  event.preventDefault();
  event.stopPropagation();
}

interface LastTapShieldProps {
  of: string | number | boolean;
  /** Milliseconds after which a tap has no second one: for what comes uncalled, and is tapped in the same place each time. */
  within?: number;
}

/**
 * The second of two slow taps was meant for what lay there before: with each new `of` nothing is pressed near the last tap for a
 * while. Taps elsewhere count.
 */
export const LastTapShield = ({ of, within = Infinity }: LastTapShieldProps) => <Shield key={String(of)} within={within} />;

function Shield({ within }: { within: number }) {
  const [tap] = useState(() => (lastTap && performance.now() - lastTap.timeStamp < within ? lastTap : null));
  return tap && createPortal(<div className={styles.lastTap} style={{ left: tap.clientX, top: tap.clientY }} onMouseDown={(event) => event.preventDefault()} />, document.body);
}
