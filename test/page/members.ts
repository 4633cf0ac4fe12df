/*
 * Fills the member table by one recursive query, then times searches over it.
 */
import { database } from '../../src/database/database-helper';
import { searchMembers } from '../../src/services/members/member-lookups';

export async function openMembers(count: number): Promise<void> {
  await database().switchToMerchant(7);
  // Member 1 gets card 80000001 and phone 13900000001, and so on upwards. Even a count of 0 makes
  // one member, since the recursion starts with a row.
  await database().execute(
    `WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ?)
     INSERT INTO members (merchant_id, member_no, member_name, phone, status, created_at) SELECT 7, 80000000 + n, '会员' || n, 13900000000 + n, 1, n FROM numbers`,
    [count],
  );
}

/** Milliseconds of the slowest among searches by a part of phone, card and name, each in the median. */
export async function findThem(texts: readonly string[]): Promise<number> {
  const medians: number[] = [];
  for (const text of texts) {
    const times: number[] = [];
    for (let round = 0; round < 15; round++) {
      const start = performance.now();
      if (!(await searchMembers(text)).length) throw new Error(`${text} was not found`);
      times.push(performance.now() - start);
    }
    // The eighth of 15 sorted times is the median, so single slow rounds don't count.
    medians.push(times.sort((one, other) => one - other)[7]!);
  }
  return Math.max(...medians);
}
