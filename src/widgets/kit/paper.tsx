import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import styles from './paper.module.css';

/** In millimetres. */
export interface Paper {
  width: number;
  /** A roll is as long as what is printed on it. */
  height: number | 'roll';
  margins: { top: number; right: number; bottom: number; left: number };
}

const millimetre = 96 / 25.4;

/** Takes away what was printed last: some web views never say that they are done. */
let endLast = (): void => undefined;

/**
 * Prints one element and nothing else of the page: a sheet of its own size, or as many as it takes. The system asks on which
 * printer. False where this web view does not print.
 *
 *     printAlone(<Sheet … />, { width: 210, height: 297, margins });
 */
export function printAlone(element: ReactNode, paper: Paper): boolean {
  endLast();
  const { width, margins } = paper;
  const place = document.createElement('div');
  place.className = styles.paper!;
  place.dir = 'ltr';
  place.style.width = `${width - margins.left - margins.right}mm`;
  const root = createRoot(place);
  document.body.append(place);
  flushSync(() => root.render(element));
  const rules = document.createElement('style');
  rules.textContent = rulesOf(paper, place);
  document.head.append(rules);
  const printed = new AbortController();
  const end = (): void => {
    if (printed.signal.aborted) return;
    printed.abort();
    rules.remove();
    root.unmount();
    place.remove();
  };
  endLast = end;
  let hasBegun = false;
  addEventListener('beforeprint', () => (hasBegun = true), { signal: printed.signal });
  addEventListener('afterprint', end, { signal: printed.signal });
  print();
  // A web view that can't print passes over it without a word.
  if (!hasBegun) end();
  return hasBegun;
}

function rulesOf({ width, height, margins: { top, right, bottom, left } }: Paper, place: HTMLElement): string {
  const length = height === 'roll' ? Math.ceil(place.offsetHeight / millimetre + top + bottom) + 1 : height;
  return `
    @page { size: ${width}mm ${length}mm; margin: ${top}mm ${right}mm ${bottom}mm ${left}mm; }
    @media print {
      html, body { height: auto; overflow: visible; background: none; }
      body > :not(.${styles.paper}) { display: none !important; }
    }`;
}
