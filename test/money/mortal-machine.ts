import type { Machine } from '../../host/machine';

const dead = new WeakSet<Machine>();
const callsLeft = new WeakMap<Machine, number>();

/** The power fails after so many more calls: also between two that no timer comes between. */
export function killAfter(machine: Machine, calls: number): void {
  callsLeft.set(machine, calls);
}

function carriesOut(machine: Machine): boolean {
  const left = callsLeft.get(machine) ?? Infinity;
  if (left <= 0) dead.add(machine);
  callsLeft.set(machine, left - 1);
  return !dead.has(machine);
}

/** From now on nothing that the machine was asked for is ever answered, and nothing new is done. */
export async function kill(machine: Machine): Promise<void> {
  dead.add(machine);
  await machine.release();
}

/** The machine for a program that can be killed at any moment, as by a power cut. */
export function mortal(machine: Machine): Machine {
  const whileAlive = (answer: unknown): unknown => {
    if (!(answer instanceof Promise)) return answer;
    return new Promise((resolve, reject) => void answer.then((value) => dead.has(machine) || resolve(value), (error) => dead.has(machine) || reject(error)));
  };
  const capability = (part: object): object =>
    new Proxy(part, {
      get(target, name) {
        const member: unknown = Reflect.get(target, name);
        if (typeof member !== 'function') return member;
        return (...args: unknown[]) => (carriesOut(machine) ? whileAlive(member.apply(target, args)) : new Promise(() => undefined));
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
