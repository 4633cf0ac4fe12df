/*
 * Drives `PagedRows` with sources whose answers the tests hold back, to check what happens between
 * a question and its answer: which pages are asked for, what a new list does to an old one, and
 * how a failure is told.
 */
import { expect, test, vi } from 'vitest';
import { PagedRows } from './paged-rows';

test('of a long list only the pages that are looked at are fetched, and a late answer does not bring an old list back', async () => {
  const asked: number[] = [];
  const answers: (() => void)[] = [];
  const load = (name: string) => (offset: number, limit: number) =>
    new Promise<string[]>((resolve) => {
      asked.push(offset);
      answers.push(() => resolve(Array.from({ length: limit }, (_, index) => `${name}${offset + index}`)));
    });
  // Waits until a page has been asked for, as that may happen a little later, and then answers the
  // oldest question first.
  const answer = () => vi.waitFor(() => (answers.length ? answers.shift()!() : expect.fail('nobody asks')));
  const rows = new PagedRows({ count: async () => 200_000, load: load('a') });
  const loading = rows.reload();
  await answer();
  await loading;
  expect([rows.length, rows.at(99), rows.at(100)]).toEqual([200_000, 'a99', undefined]);

  rows.show(50_000, 50_020);
  // Out of sight again before the page at 50,000 has come, so its own page is never asked for:
  // `asked` below has no 90,000.
  rows.show(90_000, 90_020);
  rows.show(199_980, 199_999);
  await answer();
  await answer();
  await vi.waitFor(() => expect(rows.at(199_999)).toBe('a199999'));
  // Pages begin at multiples of 100, so row 199,980 is fetched from 199,900.
  expect(asked).toEqual([0, 50_000, 199_900]);

  rows.show(0, 20);
  rows.show(120, 140);
  // A page of the old list is still on its way here, hence two answers: one for the old list and
  // one for the new.
  const other = rows.reload({ count: async () => 7, load: load('b') });
  await answer();
  await answer();
  await other;
  expect([rows.length, rows.at(0)]).toEqual([7, 'b0']);
});

test('rows that come in sight while the list is read anew are fetched after it', async () => {
  let answer = (): void => undefined;
  const load = async (offset: number): Promise<number[]> => Array.from({ length: 100 }, (_, index) => offset + index);
  const rows = new PagedRows({ count: async () => 1000, load });
  await rows.reload();
  // The count stays open until `answer()` is called, so that `show()` falls into the middle of the
  // reading.
  const reading = rows.reload({ count: () => new Promise((resolve) => (answer = () => resolve(1000))), load });
  rows.show(500, 520);
  answer();
  await reading;
  await vi.waitFor(() => expect(rows.at(510)).toBe(510));
});

test('a list that could not be fetched says so, and comes when it is tried again', async () => {
  const count = vi.fn().mockRejectedValueOnce(new Error('no line')).mockResolvedValue(0);
  const rows = new PagedRows({ count, load: async () => [] });
  // A failed count doesn't reject this promise; the failure is found in `state` and `error`.
  await rows.reload();
  expect([rows.state, String(rows.error)]).toEqual(['failed', 'Error: no line']);
  await rows.reload();
  expect(rows.state).toBe('ready');
});
