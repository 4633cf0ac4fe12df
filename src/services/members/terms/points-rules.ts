import { database } from '../../../database/database-helper';
import type { Executor } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { PointsConfig } from '../../../models/points-config';
import type { Sale } from '../../../models/sale';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';

/** A shop that has set nothing up. */
const usual = PointsConfig.fromJson({ earn_enabled: 1 });

const findRow = async (executor: Executor) => (await executor.query(`SELECT * FROM member_points_settings WHERE ${database().getMerchantIdWhereClause()} LIMIT 1`, database().getMerchantIdWhereArgs()))[0];

/** The shop's rules as they stand now. Throws where they cannot be read. */
export async function readPointsConfig(): Promise<PointsConfig> {
  const row = await findRow(database());
  return row ? PointsConfig.fromJson(row) : usual;
}

/** The same for whoever goes on without them: null where they cannot be read. */
export async function getPointsConfig(): Promise<PointsConfig | null> {
  try {
    return await readPointsConfig();
  } catch (error) {
    debugLog(`❌ 获取积分配置失败: ${String(error)}`);
    return null;
  }
}

/** Writes these rules and leaves the others. */
export async function savePointsConfig(changes: Partial<PointsConfig>): Promise<void> {
  if (!shared(PermissionService).canManagePoints) throw new NotAllowed('rights.points');
  await database().transaction('points rules', async (txn) => {
    const known = await findRow(txn);
    const now = localTimeText();
    const columns = { ...PointsConfig.columnsFor(changes), updated_at: now };
    if (known) await storeChange(txn, 'member_points_settings', 'UPDATE', { id: Number(known.id), ...columns });
    else await storeChange(txn, 'member_points_settings', 'INSERT', { merchant_id: database().currentMerchantIdInt, created_at: now, ...columns });
  });
}

/** So many points pay so many yuan: as many as make one yuan, where that is a whole number of points. */
export function pointsForYuan({ redeemRatio }: Pick<PointsConfig, 'redeemRatio'>): [points: number, yuan: number] {
  const forOneYuan = redeemRatio > 0 ? Number((1 / redeemRatio).toFixed(6)) : 100;
  return Number.isInteger(forOneYuan) ? [forOneYuan, 1] : [100, Number((redeemRatio * 100).toFixed(6))];
}

/** What points are worth, in whole cents. */
export const pointsWorth = ({ redeemRatio }: PointsConfig, points: number): number => Money.yuanToCents(points * redeemRatio);

/** In cents: the most that points may pay of what is still owed. `paid` is what they have paid of the same purchase already. */
const shareOf = ({ redeemMaxPercent }: PointsConfig, owed: number, paid: number): number => Math.max(0, ((owed + paid) * redeemMaxPercent) / 100 - paid);

/** The most points that a member can use now. */
export function mostPoints(config: PointsConfig, member: Pick<Member, 'points'>, owed: number, paid = 0): number {
  if (config.redeemRatio <= 0) return 0;
  const cents = Math.min(Math.round(shareOf(config, owed, paid)), owed);
  // In binary, 15 / 0.01 can be a hair under 1500.
  return Math.max(0, Math.floor(Math.min(cents / 100 / config.redeemRatio + 1e-6, member.points)));
}

/** Why points cannot pay; null where they can. A cent more than the share is let through. */
export function pointsRefusal(config: PointsConfig | null, points: number, owed: number, paid = 0): string | null {
  if (!config?.redeemEnabled) return S('members.points_off');
  if (!(points > 0)) return S('members.points_invalid');
  return points * config.redeemRatio * 100 > shareOf(config, owed, paid) + 1 + 1e-6 ? S('members.points_above_limit') : null;
}

/** What a paid amount earns, to the tenth of a point. */
export function calculateEarnPoints({ earnEnabled, earnAmount, earnPoints }: PointsConfig, yuan: number, levelRatio = 1): number {
  const points = earnEnabled && earnAmount > 0 ? (yuan / earnAmount) * earnPoints * levelRatio : 0;
  return Number.isFinite(points) ? Math.round(points * 10 + 1e-6) / 10 : 0;
}

/** What a sale earns its member. Gifts, and goods that the shop leaves out, earn nothing; `due` is in cents. */
export function earnedPoints({ member, level, lines }: Sale, due: number, config: PointsConfig | null): number {
  if (!member || !config || due <= 0) return 0;
  const without = lines.filter(({ isGift, product }) => !isGift && product.allowPoints !== null && product.allowPoints !== 1).reduce((sum, { subtotal }) => sum + Money.yuanToCents(subtotal), 0);
  return due > without ? calculateEarnPoints(config, Money.centsToYuan(due - without), level?.pointsRatio) : 0;
}
