import { type RefObject, useLayoutEffect, useState } from 'react';

/**
 * The inner size of an element, known before it is first painted and followed from then on. What holds much may rather
 * take the size `afterFrame`: to be asked before has the page laid out twice, and all of it drawn in one frame.
 */
export function useBoxSize(box: RefObject<HTMLElement | null>, { afterFrame = false } = {}): { width: number; height: number } {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = box.current!;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element;
      setSize((before) => (before.width === width && before.height === height ? before : { width, height }));
    };
    if (!afterFrame) measure();
    const watcher = new ResizeObserver(measure);
    watcher.observe(element);
    return () => watcher.disconnect();
  }, [box, afterFrame]);
  return size;
}
