import { type Executor, places } from '../../../database/executor';
import { memberFields } from '../../../models/member';
import { dateTime, integer } from '../../../models/read-json';
import { localTimeText } from '../../../utils/local-time';
import type { Draft, SaveRule, SaveRules, Slice } from './save-rule';

/** A member without a phone is filed under the card, so that the phone stays a name for one member. */
function fileUnderCard(row: Draft): void {
  if (!row.phone) row.phone = `WX_${String(row.member_no || row.id)}`;
}

/** Members whose money or points moved here, in a way that the server has not heard of. */
async function membersWithUnsentMoney(txn: Executor, ids: readonly number[]): Promise<number[]> {
  const rows = await txn.query<{ id: number }>(
    `SELECT DISTINCT CAST(json_extract(data, '$.member_id') AS INTEGER) AS id FROM sync_queue
     WHERE table_name IN ('balance_details', 'member_recharge_records', 'orders') AND json_valid(data)
       AND CAST(json_extract(data, '$.member_id') AS INTEGER) IN (${places(ids)})`,
    ids,
  );
  return rows.map(({ id }) => id);
}

interface Level {
  id: number;
  level_code: string | null;
  min_points: number | null;
  is_default: number | null;
}

/** Prices depend on the level: a member whom the server gives no known one gets the level of its code, else keeps the one here, else gets the shop's usual one. */
async function completeLevels({ drafts }: Slice, txn: Executor): Promise<void> {
  const levels = await txn.query<Level>('SELECT id, level_code, min_points, is_default FROM member_levels ORDER BY id');
  if (!levels.length) return;
  const known = new Set(levels.map(({ id }) => id));
  const byCode = new Map(levels.filter(({ level_code: code }) => code).map(({ id, level_code: code }) => [code, id]));
  const lowest = levels.reduce((one, other) => ((other.min_points ?? 0) < (one.min_points ?? 0) ? other : one));
  const usual = levels.find(({ is_default }) => is_default === 1) ?? lowest;
  const silent = [...drafts].filter(([, draft]) => !('level_id' in draft)).map(([id]) => id);
  const here = await txn.query<{ id: number; level_id: number }>(`SELECT id, level_id FROM members WHERE id IN (${places(silent)}) AND level_id IN (SELECT id FROM member_levels)`, silent);
  const levelHere = new Map(here.map(({ id, level_id: level }) => [id, level]));
  for (const [id, draft] of drafts) {
    if (known.has(Number(draft.level_id))) continue;
    draft.level_id = byCode.get(String(draft.member_level ?? '').trim()) ?? levelHere.get(id) ?? usual.id;
  }
}

const members: SaveRule = {
  fields: fileUnderCard,
  record: memberFields,
  sameBy: ['phone', 'member_no'],
  figures: ['principal_balance', 'gift_balance', 'total_balance', 'available_points', 'total_points', 'points', 'debt', 'total_amount', 'total_times', 'last_consume_at'],
  isAlive: ({ status }) => status === 1,
  protects: 'record',
  alsoUnsent: membersWithUnsentMoney,
  merge: completeLevels,
  mayGo: ({ status, member_no: card }) => status === 1 && !!card,
  neverEmpty: true,
};

/** As the till writes it. */
function timeOf({ created_at }: Draft): string | null {
  const time = dateTime(integer(created_at) ?? created_at);
  return time && localTimeText(time);
}

/** A use without a time of its own would get that of its download. */
function consumptionFields(row: Draft): void {
  row.card_id ??= row.member_times_card_id;
  const time = timeOf(row);
  if (!row.consumption_date && time) row.consumption_date = time;
}

/** The limits of a gift count by time, and compare it as text. */
function claimFields(row: Draft): void {
  const time = timeOf(row);
  if (time) row.created_at = time;
}

export const memberRules: SaveRules = {
  members,
  memberLevels: { protects: 'record', sameBy: ['level_code'], neverEmpty: true },
  memberPointsSettings: { single: true },
  memberSettings: { single: true },
  balanceDetails: { protects: 'record', absent: 'keep', defaults: { source_type: '' } },
  memberTimesCards: { sameBy: ['card_no', 'card_code'] },
  giftClaimRecords: { fields: claimFields },
  timesCardConsumption: { fields: consumptionFields, protects: 'record' },
};
