import { type RefObject, type UIEvent, useEffect, useState } from 'react';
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
 * measured, and only those in sight are known and drawn.
 */
export function useRowsInSight(view: RefObject<HTMLElement | null>, rows: { readonly length: number }, rowHeight: number): RowsInSight {
  const { height } = useBoxSize(view, { afterFrame: true });
  const [top, setTop] = useState(0);
  const first = Math.min(top, rows.length - 1);
  const last = Math.min(rows.length - 1, first + (height ? Math.ceil(height / rowHeight) : firstDrawn - 1));
  useEffect(() => {
    if (rows instanceof PagedRows) rows.show(first, last);
  }, [rows, first, last]);
  return { first, last, onScroll: ({ currentTarget }) => setTop(Math.floor(currentTarget.scrollTop / rowHeight)) };
}
