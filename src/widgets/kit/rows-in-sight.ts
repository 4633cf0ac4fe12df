import { type RefObject, type UIEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useBoxSize } from './box-size';
import { PagedRows } from './paged-rows';

interface RowsInSight {
  first: number;
  last: number;
  onScroll: (event: UIEvent<HTMLElement>) => void;
}

/** So many are drawn before the view has told its size: the others come a frame later, and hold up none. */
const firstDrawn = 4;

/**
 * Which rows of a list a view shows. All are of one height, so that 200,000 take no longer than 20: none of them is
 * measured, and only those in sight are known and drawn. `showsAdded`: what is added at the end comes into sight at once.
 */
export function useRowsInSight(view: RefObject<HTMLElement | null>, rows: { readonly length: number }, rowHeight: number, { showsAdded = false } = {}): RowsInSight {
  const { height } = useBoxSize(view, { afterFrame: true });
  const [top, setTop] = useState(0);
  const [count, setCount] = useState(rows.length);
  const shown = useRef(rows.length);
  if (rows.length !== count) {
    setCount(rows.length);
    // Drawn where the view is about to be scrolled to, and not once more when it is there.
    if (showsAdded && height && rows.length > count) setTop(Math.max(0, Math.floor(rows.length - height / rowHeight)));
  }
  useLayoutEffect(() => {
    if (showsAdded && rows.length > shown.current) view.current?.scrollTo({ top: rows.length * rowHeight });
    shown.current = rows.length;
  }, [view, rows.length, rowHeight, showsAdded]);
  const first = Math.min(top, rows.length - 1);
  const last = Math.min(rows.length - 1, first + (height ? Math.ceil(height / rowHeight) : firstDrawn - 1));
  useEffect(() => {
    if (rows instanceof PagedRows) rows.show(first, last);
  }, [rows, first, last]);
  return { first, last, onScroll: ({ currentTarget }) => setTop(Math.floor(currentTarget.scrollTop / rowHeight)) };
}
