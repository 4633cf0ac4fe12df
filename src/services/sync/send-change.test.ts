/*
 * Checks that a change is made once at the server and written once here, whatever becomes of the
 * answer. A made-up rule plays the server with a counter of uses, while the till's own database
 * holds the open changes and the bookings. The tests compare three things: the uses left, the
 * `used …` rows, and the number of changes still open.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { type ChangeRule, changeRules, type ServerChange } from './change-rules';
import { sendChange, settleChanges } from './send-change';
import type { ServerAnswer } from './server-client';

const accepted: ServerAnswer = { verdict: 'accepted', status: 200, body: { data: { left: 4 } }, message: '' };
const lost: ServerAnswer = { verdict: 'unclear', status: 0, body: {}, message: 'time-out' };

/** A card with five uses, at a server that does not heed our numbers. */
let uses: number;
let isReachable: boolean;
/**
 * Taken from the front, one for each request; an empty list means 'ok'. 'lose answer' and 'vanish'
 * both take a use, but after 'vanish' looking fails as well.
 */
let answers: ('ok' | 'lose answer' | 'never arrives' | 'refuse' | 'vanish')[];

const rule: ChangeRule = {
  target: ({ data }) => String(data.card),
  name: () => 'card',
  lostAfter: 50,
  look: async () => {
    if (!isReachable) throw new Error('offline');
    return { left: uses };
  },
  send: async () => {
    const answer = answers.shift() ?? 'ok';
    if (answer === 'refuse') return { ...lost, verdict: 'refused', message: 'no uses left' };
    if (answer !== 'never arrives') uses -= 1;
    if (answer === 'vanish') isReachable = false;
    return answer === 'ok' ? accepted : lost;
  },
  // The count alone tells, not who lowered it, so two changes to one card must not overlap.
  hasHappened: (before, now) => Number(now.left) < Number(before.left),
  book: async (txn, { no }) => void (await txn.insert('local_config', { key: `used ${no}`, value: '1' })),
};

const use = (no: string): ServerChange => ({ no, kind: 'test', data: { card: 'A' } });
const booked = async () => (await database().query('SELECT key FROM local_config WHERE key LIKE ?', ['used %'])).map(({ key }) => key);
const open = async () => (await database().query('SELECT change_no FROM server_changes')).length;

beforeEach(async () => {
  // The rules are shared by the whole module, and some tests below put in one that fails.
  changeRules.test = rule;
  [uses, isReachable, answers] = [5, true, []];
  await startTill();
  await database().switchToMerchant('100001');
});

test.each([
  ['ok', 'done', 4, ['used 1']],
  ['lose answer', 'done', 4, ['used 1']],
  ['never arrives', 'refused', 5, []],
  ['refuse', 'refused', 5, []],
] as const)('a request that meets "%s" ends as %s, once on both sides', async (answer, state, left, books) => {
  // 'never arrives' takes a second look: the first comes before the 50 ms are over and proves
  // nothing, the next one, after a pause, still finds 5 and ends it as refused.
  answers = [answer];
  expect(await sendChange(use('1'))).toMatchObject({ state });
  expect([uses, await booked(), await open()]).toEqual([left, books, 0]);
});

test('a second tap joins what the first has done, and does not come on top of it', async () => {
  answers = ['lose answer'];
  const [first, second] = await Promise.all([sendChange(use('1')), sendChange(use('2'))]);
  expect([first.state, second.state, uses]).toEqual(['done', 'done', 3]);

  answers = ['vanish'];
  expect(await sendChange(use('3'))).toMatchObject({ state: 'unknown' });
  isReachable = true;
  // Change 3 was sent at 3 uses and the server now shows 2, so it counts as done. Change 4 gets
  // that outcome and is not sent itself, hence no `used 4`.
  expect(await sendChange(use('4'))).toMatchObject({ state: 'done', isEarlier: true });
  expect([uses, await booked()]).toEqual([2, ['used 1', 'used 2', 'used 3']]);
});

test('what nobody could say is found out when the server is there again', async () => {
  answers = ['vanish'];
  expect(await sendChange(use('1'))).toMatchObject({ state: 'unknown' });
  expect([await settleChanges(), await booked()]).toMatchObject([[{ no: '1' }], []]);
  isReachable = true;
  expect([await settleChanges(), await booked(), await open()]).toEqual([[], ['used 1'], 0]);
});

test('what could not be written here is written later, and the next change is sent all the same', async () => {
  changeRules.test = { ...rule, book: () => Promise.reject(new Error('disk full')) };
  expect(await sendChange(use('1'))).toMatchObject({ state: 'done' });
  changeRules.test = rule;
  // Change 1 is booked first, but since it was already reported as done, it does not stand in for
  // change 2, which is sent. The 4 is the fixed answer above, not the counter.
  expect(await sendChange(use('2'))).toEqual({ state: 'done', data: { left: 4 } });
  expect([uses, await booked(), await open()]).toEqual([3, ['used 1', 'used 2'], 0]);
});

test('what was reported as done is written later, also where the server no longer shows it', async () => {
  changeRules.test = { ...rule, book: () => Promise.reject(new Error('disk full')) };
  await sendChange(use('1'));
  // Another one from before the last start.
  await database().insert('server_changes', { change_no: '0', kind: 'test', data: '{"card":"B"}', seen: '{"left":5}', sent_at: 0, is_accepted: 1 });
  // With 0 every request counts as lost at once, so a change not marked as accepted would be
  // handed back as undecided.
  changeRules.test = { ...rule, lostAfter: 0 };
  // Nobody is asked whether it has happened, though the server says nothing at the moment.
  isReachable = false;
  expect([await settleChanges(), await open()]).toEqual([[], 2]);
  isReachable = true;
  // Back at 5, the counter no longer shows a use for either change. Only the mark of acceptance
  // gets them booked instead of dropped as lost.
  uses = 5;
  expect([await settleChanges(), await booked(), await open()]).toEqual([[], ['used 0', 'used 1'], 0]);
});
