import { useEffect, useState } from 'react';

/**
 * Counts the frames since a view came, up to a number. What is drawn for the first time takes several times as long as
 * ever after: a page that comes in stages holds up no frame.
 */
export function useStage(last: number): number {
  const [stage, setStage] = useState(0);
  useEffect(() => {
    if (stage >= last) return undefined;
    const frame = requestAnimationFrame(() => setStage(stage + 1));
    return () => cancelAnimationFrame(frame);
  }, [stage, last]);
  return stage;
}
