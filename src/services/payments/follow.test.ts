/*
 * Plays scripted answers to follow on a fake clock and checks when it asks, what it returns and
 * when it gives up. The helper play notes the second of each question, so that the pace of a
 * channel can be compared as a list.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ChannelAnswer } from '../../models/channel-answer';
import { pause } from '../../utils/pause';
import { paymentWaits } from './channel-times';
import { follow } from './follow';

// Without this the faked clock would stay in place for the next test.
afterEach(() => void vi.useRealTimers());

const open: ChannelAnswer = { state: 'open', message: '' };

async function play(answers: ChannelAnswer[], waits: readonly number[], { stopAfter, answerTakes = 0 }: { stopAfter?: number; answerTakes?: number } = {}) {
  vi.useFakeTimers();
  const start = Date.now();
  const asked: number[] = [];
  const told = new AbortController();
  if (stopAfter !== undefined) setTimeout(() => told.abort(), stopAfter * 1000);
  const ended = follow(async () => {
    asked.push((Date.now() - start) / 1000);
    await pause(answerTakes * 1000);
    // Once the script has run out, each further question finds the payment still open.
    return answers[asked.length - 1] ?? open;
  }, { waits, signal: told.signal });
  // The clock has to run before ended is awaited, or its pauses would never pass.
  await vi.runAllTimersAsync();
  return { asked, answer: await ended };
}

test('asks at the pace of its channel until the answer is final', async () => {
  const done: ChannelAnswer = { state: 'done' };
  expect(await play([open, { state: 'unknown', message: '' }, done], paymentWaits('leshua', 'panel'))).toEqual({ asked: [0, 2, 4], answer: done });
  expect(await play([{ state: 'done', underWay: true }, { state: 'refused', message: '' }], paymentWaits('bichengfu', 'checkout'))).toMatchObject({ asked: [3, 6], answer: { state: 'refused' } });
  expect(await play([], paymentWaits('jialian', 'till'))).toEqual({ asked: [2, 6, 12, 20, 30, 42, 56, 72, 90, 110], answer: open });
  // The stop at second 5 falls into the wait for the third question, due at 6.
  expect(await play([], paymentWaits('zhangyin', 'till'), { stopAfter: 5 })).toEqual({ asked: [2, 4], answer: null });
});

test('nobody waits for minutes where each answer takes half of one', async () => {
  expect(await play([], paymentWaits('zhangyin', 'till'), { answerTakes: 30 })).toEqual({ asked: [2, 34, 66, 98], answer: open });
});
