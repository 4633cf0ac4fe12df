/*
 * Runs the services for levels, recharge packages, points rules and coupons between a till's
 * database and a server that the tests control. A change is written at the till and waits in
 * `sync_queue` until an upload; a download brings the server's records back. The tests alter
 * records at the server in between, or make one of its actions fail, and then compare both sides.
 * The order of uploads and downloads is therefore part of what is tested.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { MemberLevel } from '../../../models/member-level';
import { shared } from '../../../utils/registry';
import { NetworkManager } from '../../sync/network-manager';
import { getMemberById } from '../member-lookups';
import { readRechargePackages, RechargeConfigService } from '../money/recharge-config-service';
import { couponsAtServer } from './coupons-at-server';
import { MemberLevelService, readMemberLevels } from './member-level-service';
import { readPointsConfig, savePointsConfig } from './points-rules';

/**
 * The download comes before anything else is done with the shop, because the tests look up levels,
 * packages and members at the till straight away.
 */
async function openTerms() {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const there = (table: Parameters<ReturnType<typeof control.shop>['records']>[0]) => control.shop().records(table);
  return { control, there };
}

/**
 * An empty answer means that the till has nothing left to send.
 */
const waiting = () => database().query('SELECT table_name, operation FROM sync_queue');
const named = async (name: string): Promise<MemberLevel> => (await readMemberLevels()).find(({ levelName }) => levelName === name)!;

test('a level is made once, changed only where it was edited, and the server hears of both default levels', async () => {
  const { control, there } = await openTerms();
  const levels = shared(MemberLevelService);
  // The answer to the first `add_level` is lost, so the till cannot know whether the level was
  // made. The second upload must not leave two of them.
  control.fail('lose-answer', { action: 'add_level', times: 1 });
  const id = await levels.addMemberLevel({ levelName: '白金会员', discountRate: 88 });
  // Codes are compared trimmed and in lower case, so this one collides with `gold` and is refused
  // before a row is written.
  await expect(levels.addMemberLevel({ levelName: '又一金卡', levelCode: ' GOLD' })).rejects.toThrow();
  await upload();
  await upload();
  expect(there('member_levels').all().filter(({ level_name }) => level_name === '白金会员')).toMatchObject([{ discount_rate: 88, points_ratio: 1 }]);

  // The back office has changed it since.
  const gold = there('member_levels').find({ level_code: 'gold' })!;
  // The till has not downloaded this 3 and still holds the former ratio. Sending the whole row
  // with the new discount would overwrite it, so the update may carry just the edited column.
  there('member_levels').change(gold, { points_ratio: 3 });
  await levels.updateMemberLevel((await named('金卡会员')).id!, { discountRate: 90 });
  await levels.setDefaultLevel(id);
  await upload();
  expect(there('member_levels').get(gold.id)).toMatchObject({ discount_rate: 90, points_ratio: 3 });
  // The array has to match in length too: had the former default not been sent with its 0, two
  // levels would be found here.
  expect(there('member_levels').all().filter(({ is_default }) => is_default === 1)).toMatchObject([{ level_name: '白金会员' }]);
  await download();
  expect((await levels.getDefaultLevel())?.levelName).toBe('白金会员');
  expect(await waiting()).toEqual([]);
});

test('a level is deleted once no member has it, whatever code they carry', async () => {
  const { there } = await openTerms();
  const levels = shared(MemberLevelService);
  const gold = await named('金卡会员');
  // A member's level number outranks the code, so these members still count as gold in spite of
  // the foreign code.
  await database().execute("UPDATE members SET member_level = 'other' WHERE level_id = ?", [gold.id]);
  const count = there('members').all().filter(({ level_id }) => level_id === gold.id).length;
  // The deletion answers the same count and removes nothing, which leaves the level in place for
  // the steps below.
  expect([await levels.getMemberCountByLevel(gold), await levels.deleteMemberLevel(gold.id!)]).toEqual([count, count]);
  // Without a level number the code decides. Members with an odd id keep `gold` and still block
  // the deletion; those with an even id have no level left.
  await database().execute("UPDATE members SET level_id = NULL, member_level = CASE WHEN id % 2 THEN 'gold' ELSE '' END WHERE level_id = ?", [gold.id]);
  expect(await levels.deleteMemberLevel(gold.id!)).toBeGreaterThan(0);
  await database().execute("UPDATE members SET member_level = ''");
  expect(await levels.deleteMemberLevel(gold.id!)).toBe(0);
  await upload();
  expect(there('member_levels').get(gold.id)).toBeUndefined();
});

test('a package keeps the rows of its gifts, which members may still fetch', async () => {
  const { control, there } = await openTerms();
  const packages = shared(RechargeConfigService);
  const first = (await readRechargePackages()).find(({ giftProducts }) => giftProducts.length);
  const { id, giftProducts: [egg] } = first!;
  // The copy also carries the egg's row id, so both gifts handed in below have the same one. It
  // has to stay with the egg, although that comes second.
  const further = { ...egg!, productId: Number(there('products').all().at(-1)!.id), productName: '砖茶', barcode: '' };
  there('member_recharge_config').change(there('member_recharge_config').get(id)!, { bonus_points: 7, description: '老顾客' });
  await packages.updateRechargePackage(id!, { bonusAmount: 99.5, giftProducts: [further, { ...egg!, quantity: 3 }] });
  // Nothing of it is lost while the server is away.
  control.fail({ status: 503 }, { action: 'update_recharge_config' });
  // This upload fails, and the download after it brings the server's older package. The unsent
  // edit has to survive that.
  await upload();
  await download();
  expect((await readRechargePackages()).find((offer) => offer.id === id)).toMatchObject({ bonusAmount: 99.5, giftProducts: [{ id: egg!.id, quantity: 3 }, { productName: '砖茶' }] });
  control.heal();
  await upload();
  // The points and description set at the server remain, since the edit named neither.
  expect(there('member_recharge_config').get(id)).toMatchObject({ bonus_amount: 99.5, bonus_points: 7, description: '老顾客', gift_products: [{ product_name: '砖茶' }, { quantity: 3 }] });

  await packages.deleteRechargePackage(id!);
  await upload();
  await download();
  expect((await readRechargePackages()).some((offer) => offer.id === id)).toBe(false);
  // The package is gone from the list, yet the rows of both gifts, egg and tea, can still be read.
  expect(await packages.getGiftProducts(id!)).toHaveLength(2);
});

test('points rules reach the server whole, and outlast a download that comes before them', async () => {
  const { control, there } = await openTerms();
  const [rules] = there('member_points_settings').all();
  control.fail({ status: 503 }, { action: 'save_points_config' });
  await savePointsConfig({ redeemRatio: 0.02, pointsExpireDays: 180 });
  await upload();
  // The server still has the old rules at this point; taking them over would lose the change that
  // waits to be sent.
  await download();
  expect(await readPointsConfig()).toMatchObject({ redeemRatio: 0.02, pointsExpireDays: 180 });
  control.heal();
  await upload();
  // The minimum was not among the changes and must come through as it was.
  expect(there('member_points_settings').get(rules!.id)).toMatchObject({ redeem_ratio: 0.02, points_expire_days: 180, redeem_min_points: rules!.redeem_min_points, earn_enabled: 1 });
  expect(await waiting()).toEqual([]);
});

test('the first points rules of a shop reach the server, and so does a change of rules that it has lost', async () => {
  const control = await openShop();
  const rules = () => control.shop().records('member_points_settings').all();
  const lose = () => rules().forEach((row) => control.shop().records('member_points_settings').remove(row));
  // The first round finds no rules at the till and inserts them. The second updates the row known
  // from the first, while the server has lost its own; one row must come out of either.
  for (const redeemRatio of [0.02, 0.03]) {
    lose();
    await savePointsConfig({ redeemRatio });
    await upload();
    expect([rules(), await waiting()]).toMatchObject([[{ redeem_ratio: redeemRatio, earn_enabled: 1 }], []]);
  }
});

test('a coupon that another till has taken since the last download can no longer be chosen', async () => {
  const { control, there } = await openTerms();
  const member = (await getMemberById(there('coupons').all()[0]!.member_id as number))!;
  const [taken, ...others] = member.coupons!;
  there('coupons').change(there('coupons').get(taken!.id)!, { status: 'used' });
  // The taken coupon stays in its place with status 0 instead of being left out.
  expect((await couponsAtServer(member, member.coupons!)).map(({ status }) => status)).toEqual([0, ...others.map(() => 1)]);
  control.fail('drop', { action: 'get_coupons' });
  // With no answer from the server, the coupons come back as the till knew them, the taken one
  // included.
  expect(await couponsAtServer(member, member.coupons!)).toEqual(member.coupons);
});
