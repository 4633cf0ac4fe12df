import { useEffect, useState } from 'react';

const retryAfter = 10_000;

/** Counts up every few seconds while something can't be shown: a till often starts before the shop's internet does. */
export function useRetries(isBroken: boolean): number {
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    if (!isBroken) return;
    const timer = setInterval(() => setAttempt((count) => count + 1), retryAfter);
    return () => clearInterval(timer);
  }, [isBroken]);
  return attempt;
}
