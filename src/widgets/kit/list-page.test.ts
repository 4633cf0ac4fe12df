/*
 * Takes one list of a distant source through four steps and notes rows, loading and total twice in
 * each: before the answer comes, and after it.
 */
import { expect, test } from 'vitest';
import { ListPage } from './list-page';

test('the rows of another page go at once where a server is asked, and stay while the same page is read again', async () => {
  let answer!: () => void;
  // 40 rows at 20 a page make two pages, so page 2 exists and `reload()` doesn't turn back from
  // it.
  const read = ({ page }: { page: number }) => new Promise<{ rows: { id: number }[]; total: number }>((resolve) => (answer = () => resolve({ rows: [{ id: page }], total: 40 })));
  const list = new ListPage(read, { keyword: '' }, 20, true);
  const seen = () => [list.rows.map(({ id }) => id), list.isLoading, list.total];
  const steps = [() => list.reload(), () => list.turnTo(2), () => list.reload(), () => list.ask({ keyword: '梨' })].map((step) => async () => {
    // The step has to reach `read` before it hands back its promise, for `answer()` resolves the
    // newest read.
    const done = step();
    const meanwhile = seen();
    answer();
    await done;
    return [meanwhile, seen()];
  });
  const all = [];
  for (const step of steps) all.push(await step());
  expect(all).toEqual([
    [[[], true, 0], [[1], false, 40]],
    [[[], true, 40], [[2], false, 40]],
    [[[2], false, 40], [[2], false, 40]],
    [[[], true, 40], [[1], false, 40]],
  ]);
});
