import type { Transaction } from '../../../database/connection';
import { places, type Row } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { tell } from '../../shell/notices';
import { tableLabel } from '../data-sync-type';

/**
 * To be called with records that the server no longer has. Changes of them that it has refused for good can never get there:
 * they end, and the cashier hears of it once.
 */
export async function endRefusedChanges(txn: Transaction, table: string, records: readonly Row[]): Promise<void> {
  const refused = await txn.query<{ record: number }>(
    `DELETE FROM sync_queue WHERE table_name = ? AND operation = 'UPDATE' AND last_error IS NOT NULL AND last_attempt_at IS NULL AND record_id IN (${places(records)}) RETURNING record_id AS record`,
    [table, ...records.map(({ id }) => id!)],
  );
  const ended = new Set(refused.map(({ record }) => record));
  const names = records.flatMap((record) => (ended.has(Number(record.id)) ? nameOf(record) : []));
  if (names.length) txn.afterCommit(() => tell(S('sync.record_gone', { table: tableLabel(table), names: names.join('、') }), { kind: 'warning', topic: `gone ${table} ${names[0]!}`, seconds: 30 }));
}

/** What people call it stands in the first column that is called so. */
const nameOf = (record: Row): string => String(Object.entries(record).find(([column, value]) => /(^|_)name$/.test(column) && value)?.[1] ?? record.id);
