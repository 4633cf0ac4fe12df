import { useEffect, useState } from 'react';

/**
 * Counts the frames since a view came, or what it is `of` has changed, up to a number. What is drawn for the first time
 * takes several times as long as ever after: a page that comes in stages holds up no frame.
 */
export function useStage(last: number, of?: unknown): number {
  const [at, setAt] = useState({ of, stage: 0 });
  const stage = at.of === of ? at.stage : 0;
  useEffect(() => {
    if (stage >= last) return undefined;
    // After the frame: changes within it would have the page laid out twice.
    let timer = 0;
    const frame = requestAnimationFrame(() => (timer = window.setTimeout(() => setAt({ of, stage: stage + 1 }))));
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [of, stage, last]);
  return stage;
}
