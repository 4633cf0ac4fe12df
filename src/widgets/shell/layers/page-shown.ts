import { reaction } from 'mobx';
import { createContext, useCallback, useContext, useEffect, useRef } from 'react';
import { currentTime } from '../../../utils/clock';

/** Whether the page that a component stands in is the one on screen; pages stay alive while others cover them. */
export const PageShownContext = createContext(true);

/**
 * Runs whenever the page comes to the front: when it is first opened, and each time the user returns to it,
 * be it from another page of the main frame or from one opened above it. What `onShown` answers runs when
 * the page is left. A dialog does not cover a page.
 */
export function usePageShown(onShown: () => void | (() => void)): void {
  const shown = useContext(PageShownContext);
  const latest = useRef(onShown);
  useEffect(() => {
    latest.current = onShown;
  });
  useEffect(() => (shown ? latest.current() : undefined), [shown]);
}

/**
 * For what answers late: tells whether the page, or the dialog that asks, is still there. What opens once it was left would
 * cover a sale, which then takes no scan, or a locked till.
 */
export function useInSight(): () => boolean {
  const isInSight = useRef(false);
  usePageShown(() => {
    isInSight.current = true;
    return () => void (isInSight.current = false);
  });
  return useCallback(() => isInSight.current, []);
}

/** Runs when another day begins while the page is in sight. */
export const useNewDay = (onNewDay: () => void): void => usePageShown(() => reaction(() => new Date(currentTime()).toDateString(), onNewDay));
