import { type HTMLAttributes, type MouseEvent, type PointerEvent, useRef } from 'react';
import { TrashIcon } from '../shell/icons';
import styles from './swipe-out.module.css';

/** Pixels that tell a swipe from a tap. */
const slack = 12;
/** How much of its width a line is pulled aside to go, or how many pixels when it is flicked. */
const farEnough = 0.4;
const flick = { pixels: 60, milliseconds: 250 };
const sliding = { duration: 200, easing: 'ease-out' };
const closing = { duration: 300, easing: 'ease-out' };

interface Pull {
  from: number;
  at: number;
  /** Pixels towards the start of the line; null while it may still be a tap. */
  by: number | null;
}

interface SwipeOutProps extends HTMLAttributes<HTMLDivElement> {
  /** Takes the line out; answers whether it went. */
  onOut: () => boolean;
}

/** A line of a list that is taken out by swiping it towards its start. */
export function SwipeOut({ onOut, children, ...card }: SwipeOutProps) {
  const place = useRef<HTMLLIElement>(null);
  const view = useRef<HTMLDivElement>(null);
  const pull = useRef<Pull | null>(null);
  const wasSwiped = useRef(false);
  const forwards = (): 1 | -1 => (getComputedStyle(view.current!).direction === 'rtl' ? 1 : -1);
  const moved = (pixels: number): string => (pixels ? `translateX(${pixels * forwards()}px)` : 'none');
  const slide = (from: number, to: number): Promise<unknown> => {
    view.current!.style.transform = moved(to);
    return view.current!.animate([{ transform: moved(from) }, { transform: moved(to) }], sliding).finished;
  };

  const begin = ({ isPrimary, clientX, timeStamp }: PointerEvent): void => {
    if (!isPrimary) return;
    wasSwiped.current = false;
    pull.current = { from: clientX, at: timeStamp, by: null };
  };
  const follow = ({ isPrimary, buttons, clientX, pointerId }: PointerEvent): void => {
    // A mouse can have been let go where nobody heard it.
    if (!buttons) pull.current = null;
    const { current } = pull;
    if (!current || !isPrimary) return;
    const by = (clientX - current.from) * forwards();
    if (current.by === null && by < slack) return;
    if (current.by === null) view.current!.setPointerCapture(pointerId);
    wasSwiped.current = true;
    current.by = Math.max(by, 0);
    view.current!.style.transform = moved(current.by);
  };
  const end = ({ type, timeStamp }: PointerEvent): void => {
    const { current } = pull;
    pull.current = null;
    if (!current?.by) return;
    const width = view.current!.offsetWidth;
    const isFlicked = current.by > flick.pixels && timeStamp - current.at < flick.milliseconds;
    if (type === 'pointerup' && (isFlicked || current.by > width * farEnough)) void leave(current.by, width);
    else void slide(current.by, 0);
  };
  const leave = async (from: number, width: number): Promise<void> => {
    await slide(from, width);
    // Whatever else took the line out meanwhile has taken its place away too.
    if (!place.current) return;
    const { offsetHeight, nextElementSibling } = place.current;
    if (onOut()) nextElementSibling?.animate([{ marginTop: `${offsetHeight}px` }, { marginTop: 0 }], closing);
    else void slide(width, 0);
  };
  /** The finger that lets go of a swiped line has not tapped it. */
  const swallow = (event: MouseEvent): void => {
    if (wasSwiped.current) event.stopPropagation();
    wasSwiped.current = false;
  };
  return (
    <li ref={place} className={styles.place} onClickCapture={swallow}>
      <span className={styles.ground}>
        <TrashIcon size={26} />
      </span>
      <div ref={view} {...card} onPointerDown={begin} onPointerMove={follow} onPointerUp={end} onPointerCancel={end}>
        {children}
      </div>
    </li>
  );
}
