/*
 * Checks how the desk deals with workers that stop answering, by means of stub workers that write
 * down each call. `hire` puts the stub in place of the global Worker and fakes the timers, so it
 * has to come before a desk opens. `patiently` then moves the clock until the desk has an answer,
 * and the tests compare what each worker in turn was asked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FeatureDesk } from './feature-desk';

/** Workers of which some are silent. Each writes down what it was asked. */
function hire(...isSilent: boolean[]): string[][] {
  const asked: string[][] = [];
  const Stub = class extends EventTarget {
    private readonly own: string[] = [];
    /**
     * Runs before the constructor adds its list, so the first worker finds index 0, the second
     * index 1.
     */
    private readonly isSilent = isSilent[asked.length];
    constructor() {
      super();
      asked.push(this.own);
    }
    postMessage([name]: [string], [port]: [MessagePort]): void {
      this.own.push(name);
      // Loading is answered even by a silent worker: the start succeeds, and only the question
      // after it is lost.
      if (name === 'load' || !this.isSilent) port.postMessage({ result: name });
    }
    terminate(): void {
      this.own.push('ended');
    }
  };
  vi.stubGlobal('Worker', Stub);
  // Only these two are faked. `setImmediate` stays real, as `patiently` needs it to let messages
  // arrive.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  return asked;
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const picture = new Blob();
const open = (): FeatureDesk => new FeatureDesk(async (ask) => ask('load', new Uint8Array()));

/** Lets time go by until there is an answer. */
async function patiently<Result>(answer: Promise<Result>): Promise<Result> {
  // A failure counts as an answer too, or the loop below would throw before the caller sees the
  // promise itself.
  const answered = answer.then(() => true, () => true);
  const later = (): Promise<false> => new Promise((resolve) => setImmediate(resolve, false));
  while (!(await Promise.race([answered, later()]))) await vi.advanceTimersByTimeAsync(500);
  return answer;
}

test('a worker that falls silent is replaced, and the next one is asked once more', async () => {
  const asked = hire(true, false);
  expect(await patiently(open().ask('recognise', picture))).toBe('recognise');
  expect(asked).toEqual([['load', 'recognise', 'ended'], ['load', 'recognise']]);
});

test('what a lost worker had still to learn goes to the next one at once', async () => {
  const asked = hire(true, false);
  const desk = open();
  const learned = desk.ask('learn', '01001', '苹果', picture);
  await patiently(desk.ask('recognise', picture));
  // Learning alone would be given 20 seconds; here it must be answered without the clock moving
  // on.
  await expect(Promise.race([learned, new Promise((resolve) => setImmediate(resolve, 'late'))])).resolves.toBe('learn');
  // The question ran out of time first and so asks first; the error event then sends the learning
  // after it.
  expect(asked[1]).toEqual(['load', 'recognise', 'learn']);
});

test('when that is silent too, whoever asked is told, and a third begins with the next question', async () => {
  const asked = hire(true, true, false);
  const desk = open();
  await expect(patiently(desk.ask('recognise', picture))).rejects.toThrow('no answer');
  expect(await patiently(desk.ask('recognise', picture))).toBe('recognise');
  expect(asked).toHaveLength(3);
  await desk.close();
  expect(asked[2]).toEqual(['load', 'recognise', 'ended']);
});
