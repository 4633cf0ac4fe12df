import { createAtom } from 'mobx';

const tellEvery = 5000;

let timer: ReturnType<typeof setInterval> | undefined;
const clock = createAtom('clock', () => (timer = setInterval(() => clock.reportChanged(), tellEvery)), () => clearInterval(timer));

/** The time in milliseconds. Observers, reactions and computed values that read it are told every few seconds how late it is. */
export function currentTime(): number {
  clock.reportObserved();
  return Date.now();
}
