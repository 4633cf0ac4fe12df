import { localFrom } from '../../../database/adopt-server-id';
import { currentId } from '../../../database/database-helper';
import type { Member } from '../../../models/member';
import type { MemberCoupon } from '../../../models/member-coupon';
import { filledText, integer } from '../../../models/read-json';
import { pause } from '../../../utils/pause';
import { shared } from '../../../utils/registry';
import { NetworkManager } from '../../sync/network-manager';
import { findOnServer } from '../server-member';

/** A customer stands there. */
const patience = 3000;

/**
 * A member's coupons as they stand at this moment: another till can have taken one since the last download. Without an
 * answer they stay as this till knows them.
 */
export async function couponsAtServer({ id, memberNo }: Pick<Member, 'id' | 'memberNo'>, coupons: readonly MemberCoupon[]): Promise<readonly MemberCoupon[]> {
  const wanted = new Set(coupons.map((coupon) => currentId('coupons', coupon.id!)).filter((number) => number < localFrom));
  if (!wanted.size || !shared(NetworkManager).isOnline) return coupons;
  const gone = new Set<number>();
  const asked = findOnServer('get_coupons', { member_id: String(currentId('members', id)), member_no: memberNo ?? '', pageSize: '500' }, (row) => {
    const number = integer(row.id) ?? 0;
    const status = filledText(row.status);
    if (wanted.delete(number) && status !== null && status !== 'unused') gone.add(number);
    return wanted.size === 0;
  });
  await Promise.race([asked.catch(() => null), pause(patience)]);
  return coupons.map((coupon) => (gone.has(currentId('coupons', coupon.id!)) ? { ...coupon, status: 0 } : coupon));
}
