import { type RefObject, useEffect } from 'react';
import type { SaleService } from '../../services/cart/sale-service';

/** Scrolls a list of lines to the one that was touched last: the one with `aria-current`. */
export function useLineInSight(view: RefObject<HTMLElement | null>, { sale, selectedLineId }: SaleService): void {
  useEffect(() => {
    const line = selectedLineId && sale.lines.length > 0 && view.current?.querySelector('[aria-current=true]');
    if (!line) return;
    // Told once the next frame is laid out: to ask for its place now would have all of that done apart, for each code of a burst.
    const laidOut = new ResizeObserver(() => {
      laidOut.disconnect();
      line.scrollIntoView({ block: 'nearest' });
    });
    laidOut.observe(line);
    return () => laidOut.disconnect();
  }, [view, selectedLineId, sale.lines]);
}
