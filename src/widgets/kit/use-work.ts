import { useRef, useState } from 'react';

/** For a button: whether the promise that its last tap answered is open, and a tap that does nothing meanwhile. */
export function useWork(onClick: (() => unknown) | undefined): { isWorking: boolean; click: () => void } {
  const [isWorking, setWorking] = useState(false);
  const running = useRef(false);
  const click = (): void => {
    if (running.current) return;
    const work = onClick?.();
    if (!(work instanceof Promise)) return;
    running.current = true;
    setWorking(true);
    void work.finally(() => {
      running.current = false;
      setWorking(false);
    });
  };
  return { isWorking, click };
}
