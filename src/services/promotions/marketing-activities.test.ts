/*
 * Runs MarketingActivityService against a test server whose answers can be lost or dropped, and
 * compares the server's records with the local promotions table. Most cases turn on repeating a
 * change after a failure: the service has to recognise what the server already did, and the
 * columns read before the rule have to follow it. The last two cases cover listing all local rows
 * and the wording of rules.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { LocalizationService, S } from '../../l10n/localization-service';
import { MarketingActivity } from '../../models/marketing-activity';
import { shared } from '../../utils/registry';
import { MemberLevelService } from '../members/terms/member-level-service';
import { NetworkManager } from '../sync/network-manager';
import { readActivity } from './activity';
import { MarketingActivityService } from './marketing-activity-service';
import { getRuleDescription } from './rule-description';

const halfPrice = MarketingActivity.fromJson({
  promotion_name: '半价',
  promotion_type: 'discount',
  start_time: '2024-01-01T00:00:00.000',
  end_time: '2099-12-31T23:59:59.000',
  promotion_rule: { discountRate: 5, minAmount: 10, productScope: 'specific', selectedProducts: [{ id: 1 }] },
});

test('an activity is made once though the first answer is lost, changes as a whole, and goes', async () => {
  const control = await openShop();
  await download();
  const service = new MarketingActivityService();
  // Both helpers read afresh at each call, since the server's records and the local table change
  // separately during the test.
  const atServer = () => control.shop().records('promotions').all().filter(({ promotion_name }) => promotion_name === '半价');
  const here = async () => (await service.readActivities()).filter(({ name }) => name === '半价');

  // Only the POST loses its answer; the list that createActivity asks for beforehand still
  // arrives.
  control.fail('lose-answer', { path: 'marketing.php', when: ({ method }) => method === 'POST', times: 1 });
  expect(await service.createActivity(halfPrice)).toBe(false);
  // A push can bring it before the cashier tries again.
  await download();
  // The ids known here were noted at the first attempt and are kept for an equal activity. The
  // downloaded row therefore still counts as new, is found in the server's list and is taken as
  // the one made, so no second POST goes out.
  expect(await service.createActivity(halfPrice)).toBe(true);
  expect(atServer()).toHaveLength(1);
  const [made] = await here();
  expect(made).toMatchObject({ id: atServer()[0]!.id, promotionRule: halfPrice.promotionRule });

  // What stands in columns of its own is read before the rule.
  control.shop().records('promotions').change(atServer()[0]!, { applicable_products: { type: 'specific', products: [1] }, min_amount: 10, usage_limit: 7, time_preset: '1week', recurring_config: '{"days_of_week":[1,2]}' });
  await download();
  const [opened] = await here();
  // The office stops it while it is edited here.
  control.shop().records('promotions').change(atServer()[0]!, { status: 0, description: '仅限周末' });
  // The edit differs from the opened activity in the rule and recurringConfig only, so status and
  // description come from the row the server lists now.
  expect(await service.updateActivity(opened!, { ...opened!, recurringConfig: null, promotionRule: { discountRate: 5, minAmount: 0, productScope: 'all' } })).toBe(true);
  // applicable_products has to be emptied along with the scope: it is read before the rule, and
  // its type 'specific' would go on limiting the offer to product 1.
  expect(atServer()).toMatchObject([{ applicable_products: null, min_amount: 0, product_scope: 'all', usage_limit: 7, status: 0, description: '仅限周末', recurring_config: '' }]);

  expect(await service.deleteActivity(made!.id!)).toBe(true);
  expect([atServer(), await here()]).toEqual([[], []]);
  // The list no longer has the row, so the update starts from the activity as it was opened, and
  // the refusal is the server's answer to the PUT.
  expect(await service.updateActivity(made!, made!)).toBe(false);
  expect(service.refusal).toContain('不存在');
});

test('an offer that is saved again after a lost answer is priced here by its new threshold', async () => {
  const control = await openShop();
  await download();
  const service = new MarketingActivityService();
  await service.createActivity(halfPrice);
  const opened = (await service.readActivities()).find(({ name }) => name === '半价');
  const lowered = { ...opened!, promotionRule: { ...halfPrice.promotionRule, minAmount: 2 } };
  control.fail('lose-answer', { path: 'marketing.php', when: ({ method }) => method === 'PUT', times: 1 });
  // The second call passes the edit twice, as the attempt without an answer and as the new one. By
  // then the server's rule may already say 2, so only a comparison with the local rule, still at
  // 10, shows that the local min_amount must change.
  expect([await service.updateActivity(opened!, lowered), await service.updateActivity(opened!, lowered, lowered)]).toEqual([false, true]);
  const [row] = await database().query('SELECT * FROM promotions WHERE id = ?', [opened!.id]);
  expect(readActivity(row!)).toMatchObject({ minAmount: 2 });
});

test('an offer for what was made a moment ago names it by the numbers of the server', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const level = await shared(MemberLevelService).addMemberLevel({ levelName: '钻石' });
  const offer = { ...halfPrice, promotionRule: { discountRate: 5, memberScope: ['level'], selectedMemberLevels: [level] } };
  control.fail('drop', { action: 'add_level', times: 1 });
  const service = new MarketingActivityService();
  // The level is not known to the server yet, so the offer is refused before any request to
  // marketing.php. Once the level is uploaded, its local number in selectedMemberLevels is
  // replaced by the server's id.
  expect([await service.createActivity(offer), service.refusal]).toEqual([false, S('marketing.dialog.not_uploaded')]);
  expect(await service.createActivity(offer)).toBe(true);
  const { id } = control.shop().records('member_levels').find({ level_name: '钻石' })!;
  expect(control.shop().records('promotions').find({ promotion_name: '半价' })).toMatchObject({ promotion_rule: { selectedMemberLevels: [id] } });
});

test('every activity is listed, however many there are: each of them takes part in the prices', async () => {
  await startTill();
  await database().switchToMerchant(12);
  const row = { merchant_id: 12, promotion_type: 'discount', promotion_rule: '{}', start_time: '', end_time: '' };
  // The times are empty, so readActivity would give null for these rows, but the list doesn't
  // filter by time.
  for (let number = 1; number <= 60; number++) await database().insert('promotions', { ...row, promotion_name: `活动${number}` });
  expect(await new MarketingActivityService().readActivities()).toHaveLength(60);
});

// A rate below 1 is taken times ten, so 0.88 reads as 8.8. Steps are sorted by threshold, the text
// '100' counts as a number, and the step that takes off 0 is left out.
test.each([
  ['discount', { discountRate: 8.5 }, '全场8.5折'],
  ['discount', { discountRate: 8.5, productScope: 'category' }, '8.5折'],
  ['discount', { discount_rate: 0.88 }, '全场8.8折'],
  ['full_reduction', { levels: [{ full: '100', reduce: 12.5 }, { threshold: 50, reduction: 5 }, { threshold: 20, reduction: 0 }] }, '满50减5，满100减12.50'],
  ['full_reduction', { levels: [], threshold: 200, reduction: 30 }, '满200减30'],
  ['n_items_m_yuan', {}, '3件10元'],
  ['buy_gift', { fullAmount: 100 }, ''],
  ['discount', '[1]', ''],
])('%s %o reads %s', async (promotion_type, promotion_rule, description) => {
  await startTill();
  await shared(LocalizationService).initialize();
  expect(getRuleDescription(MarketingActivity.fromJson({ promotion_type, promotion_rule }))).toBe(description);
});
