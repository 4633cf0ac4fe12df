import { createContext, useContext, useEffect, useRef } from 'react';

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
