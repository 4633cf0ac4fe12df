import type { Machine } from '../../host/machine';

/** "power": nothing is ever answered again. "line": the page lives on, and is told that each call has failed. */
export type End = 'power' | 'line';

const ended = new WeakMap<Machine, End>();
const callsLeft = new WeakMap<Machine, { calls: number; end: End }>();

const lineLost = (): Error => Object.assign(new Error('the connection to the host program is interrupted'), { code: 'HOST_LOST' });

/** It ends after so many more calls: also between two that no timer comes between. */
export function endAfter(machine: Machine, calls: number, end: End): void {
  callsLeft.set(machine, { calls, end });
}

/** From now on nothing new is done, and what is under way is not answered. */
export async function endMachine(machine: Machine, end: End): Promise<void> {
  if (!ended.has(machine)) ended.set(machine, end);
  await machine.release();
}

const forEver = (): Promise<never> => new Promise(() => undefined);

/** The machine for a program that can lose it at any moment. */
export function mortal(machine: Machine): Machine {
  const answerOf = async (work: () => unknown): Promise<unknown> => {
    const left = callsLeft.get(machine);
    if (left && left.calls-- <= 0) ended.set(machine, left.end);
    const failed = (): Promise<never> => (ended.get(machine) === 'line' ? Promise.reject(lineLost()) : forEver());
    if (ended.has(machine)) return failed();
    const answer = await Promise.resolve(work()).then((value) => ({ value }), (error: unknown) => ({ error }));
    if (ended.has(machine)) return failed();
    if ('error' in answer) throw answer.error;
    return answer.value;
  };
  const capability = (part: object): object =>
    new Proxy(part, {
      get(target, name) {
        const member: unknown = Reflect.get(target, name);
        return typeof member === 'function' ? (...args: unknown[]) => answerOf(() => member.apply(target, args)) : member;
      },
    });
  return new Proxy(machine, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name);
      if (typeof member === 'function') return member.bind(target);
      return typeof member === 'object' && member !== null ? capability(member) : member;
    },
  });
}
