/*
 * Runs three independent repairs side by side on a connection that has just been opened.
 * `openDatabase` calls it after `completeSchema`, so the statements here can name columns that an
 * old table lacked. The two repairs written out below look first and write only when they find
 * something, so a mended file costs them one read.
 */
import { debugLog } from '../utils/debug-logger';
import { numberLocalRecordsApart } from './adopt-server-id';
import type { DatabaseConnection } from './connection';

/** Mends rows that earlier builds left behind. A repair that fails is told and waits for the next opening. */
export async function repairData(connection: DatabaseConnection): Promise<void> {
  // Each promise catches its own failure, so a failed repair neither stops its neighbours nor
  // keeps the file from opening.
  await Promise.all([
    fillProductUnits(connection).catch((error: unknown) => debugLog(`⚠️ 修复unit字段失败: ${String(error)}`)),
    removeCopiedRecharges(connection).catch((error: unknown) => debugLog(`⚠️ 充值记录去重清理失败: ${String(error)}`)),
    numberLocalRecordsApart(connection).catch((error: unknown) => debugLog(`⚠️ 本地编号区间设置失败: ${String(error)}`)),
  ]);
}

async function fillProductUnits(connection: DatabaseConnection): Promise<void> {
  const [found] = await connection.query<{ count: number }>("SELECT count(*) AS count FROM products WHERE unit IS NULL OR unit = ''");
  if (!found!.count) return;
  // `unit_name` is copied from `unit`, so `unit` has to be filled first; the transaction stores
  // both or neither.
  await connection.transaction('product units', (txn) =>
    txn.batch([
      { sql: "UPDATE products SET unit = CASE product_type WHEN 'weight' THEN '斤' ELSE '件' END WHERE unit IS NULL OR unit = ''" },
      { sql: "UPDATE products SET unit_name = unit WHERE unit_name IS NULL OR unit_name = ''" },
    ]),
  );
  console.log(`🔧 已修复 ${found!.count} 个商品的unit字段`);
}

/** Only true copies go: two different recharges that came to the same number are both somebody's money. */
async function removeCopiedRecharges(connection: DatabaseConnection): Promise<void> {
  const same = ['merchant_id', 'member_id', 'recharge_amount', 'bonus_amount', 'gift_amount', 'total_amount'];
  // Rows whose number is NULL or empty are never taken for copies of one another.
  const severalTimes = "SELECT recharge_no FROM member_recharge_records WHERE recharge_no > '' GROUP BY recharge_no HAVING COUNT(*) > 1";
  // The lowest id stays: with ids 5 and 9 alike, 9 goes. `IS` counts two NULLs as equal, where `=`
  // would spare such copies.
  const copies = `SELECT id FROM member_recharge_records AS copy WHERE recharge_no IN (${severalTimes}) AND EXISTS (
    SELECT 1 FROM member_recharge_records AS first WHERE first.recharge_no = copy.recharge_no AND first.id < copy.id
    AND ${same.map((column) => `first.${column} IS copy.${column}`).join(' AND ')})`;
  if (!(await connection.query(`${copies} LIMIT 1`)).length) return;
  const { changes } = await connection.execute(`DELETE FROM member_recharge_records WHERE id IN (${copies})`);
  console.log(`🧹 充值记录去重清理: 删除 ${changes} 条重复记录`);
}
