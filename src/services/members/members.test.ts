/*
 * Runs the member features end to end against a simulated server whose records can be read and
 * whose answers can be dropped, replaced or held back. Tests open a shop through openMembers, act
 * through the till's own services, then compare the server's records with the till's database.
 * Work that goes on in the background is awaited with expect.poll, since it may finish after the
 * call that began it. askAgain and sellTo hold the steps that several tests share.
 */
import { expect, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { setUpPrinter } from '../../../test/printer';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { CouponTemplate } from '../../models/coupon-template';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { chooseMember } from '../cart/choose-member';
import { SaleService } from '../cart/sale-service';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { payFor } from '../checkout/pay-sale';
import { settleSale } from '../checkout/settle-sale';
import { getOrderByNo } from '../orders/order-queries';
import { OrderService } from '../orders/order-service';
import { OpenPayments } from '../payments/open-payments';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { ESCPOSReceiptPrinter } from '../printing/escpos-receipt-printer';
import { customersOf } from '../statistics/wholesale-customers';
import { NetworkManager } from '../sync/network-manager';
import { adjustGiftBalance } from './money/adjustments';
import { CouponService } from './terms/coupon-service';
import { deleteMember } from './delete-member';
import { findMembers } from './find-members';
import { GiftClaimService } from './terms/gift-claim-service';
import { MemberLevelService } from './terms/member-level-service';
import { paidFromCard } from './terms/paid-from-card';
import { letPass } from './terms/group-price-login';
import { getMemberByCardNo, searchMembers } from './member-lookups';
import { moveMemberMoney } from './money/member-money';
import { getMemberTransactions } from './money/member-statement';
import { MemberTagService } from './member-tag-service';
import { verifyMemberPayCode } from './pay-codes';
import { recharge } from './money/recharge';
import { saveMember } from './save-member';

/**
 * The download has to come before first is called, because first takes a card number from the
 * server's records but reads the member from the till's database. It reads afresh on each call, so
 * a test that needs the earlier figures must keep the member it got before.
 */
async function openMembers() {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const members = control.shop().records('members');
  const first = async () => (await getMemberByCardNo(String(members.all()[0]!.member_no)))!;
  return { control, members, first };
}

/** Long after the last request, and after a restart of the till. */
async function askAgain(): Promise<void> {
  // The service is paused while sent_at is set back, so that it does not work on the rows
  // meanwhile. With 0 a request counts as sent long ago, and resuming takes it up at once instead
  // of after a wait.
  await shared(PendingPaymentService).pause();
  await database().execute('UPDATE member_moves SET sent_at = 0');
  await shared(PendingPaymentService).resume();
}

/** Goods for cash, with 2.40 of change, at a till that keeps small change on the card. */
async function sellTo(member: Member) {
  await platform.preferences.setBool('change_to_balance_enabled', true);
  await shared(ProductCatalogue).load();
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock }) => isWeighed !== 1 && stock > 5)!;
  const service = shared(SaleService);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product), member }));
  const { due } = service.totals;
  await service.save();
  // Due is in cents and the payment in yuan: for 1000 due the customer hands over (1000 + 240) /
  // 100 = 12.40.
  const cash = { payOrderNo: '', method: 'cash' as const, amount: (due + 240) / 100, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null };
  const settle = () => settleSale(service.sale, [cash]);
  // The first attempt may give null, as when storing the order throws. The same payment is then
  // settled again, and the order has to come out of that second attempt.
  return { due, order: ((await settle()) ?? (await settle()))! };
}

test('a sale earns its member points, and leaves the small change on the card', async () => {
  const { control, members, first } = await openMembers();
  const member = await first();
  const { printer } = await setUpPrinter();
  // The cashback is set in the till's database only. Its fixed 2.00 is what later separates the
  // balance on the receipt from the 0.40 that the server is seen to receive.
  await database().update('member_levels', { principal_cashback_enabled: 1, principal_cashback_type: 'fixed', principal_cashback_value: 2 }, 'id = ?', [member.levelId]);
  // The server is away for a moment: the points wait for it.
  control.fail('drop', { action: 'adjust_points', times: 1 });
  const { due, order } = await sellTo(member);
  // One point for each yuan, rounded to a tenth: 1234 cents give round(123.4) / 10 = 12.3 points.
  expect(order.pointsEarned).toBe(Math.round(due / 10) / 10);
  await expect.poll(() => members.get(member.id)).toMatchObject({ total_balance: member.balance + 0.4 });

  // The first request is dropped, yet its row must have reached 'sent' before askAgain resets the
  // time; otherwise the first attempt could still be writing to that row.
  await expect.poll(async () => (await database().query("SELECT state FROM member_moves WHERE kind = 'earned'"))[0]?.state).toBe('sent');
  await askAgain();
  await expect.poll(() => members.get(member.id)).toMatchObject({ available_points: member.points + order.pointsEarned! });
  await expect.poll(() => shared(OpenPayments).payments).toEqual([]);

  // Its receipt tells what the card holds now, and what was handed out, also when it is printed once more.
  const stored = (await getOrderByNo(order.orderNo))!;
  // Both the order just settled and the one read back from the database must hold the same figure:
  // 2.00 of cashback and 0.40 of change on top of the old balance.
  expect([order, stored].map(({ memberBalanceAfter }) => memberBalanceAfter)).toEqual([member.balance + 2.4, member.balance + 2.4]);
  await shared(ESCPOSReceiptPrinter).printCheckoutReceipt(null, stored);
  // One slip comes from the sale itself and one from the print above, hence two equal texts. Runs
  // of blanks are squeezed because they only pad the columns.
  await expect.poll(() => printer.slips.map(({ text }) => text.match(/找零 .*\n.*/)?.[0].replace(/ +/g, ' '))).toEqual(Array(2).fill('找零 ￥2.40\n 其中存入会员卡 ￥0.40'));
});

test('small change that the card does not take is on no later receipt, and neither is the money of the card\'s former owner', async () => {
  const { control, members, first } = await openMembers();
  const { printer } = await setUpPrinter();
  // Two rows now share one card number: the former owner with status 0 and 77.00, and the new one
  // with 5.00. The lookup by number must give the second, or the figures below would start from
  // 77.
  const former = members.change(members.all()[0]!, { status: 0, total_balance: 77 });
  members.add({ member_no: former.member_no, phone: '13911112222', principal_balance: 5, total_balance: 5, status: 1 });
  await download();
  // No number of times is given, so the refusal holds for every attempt and the deposit cannot
  // succeed later in the test.
  control.fail({ status: 200, body: { success: false, message: '不支持' } }, { action: 'addBalance' });
  const { order } = await sellTo(await first());
  // At the moment of sale the order still counts on the deposit: 5.00 + 0.40. The refusal only
  // shows afterwards, when the payment turns to 'returning'.
  expect(order.memberBalanceAfter).toBe(5.4);
  await expect.poll(() => shared(OpenPayments).payments.map(({ status }) => status)).toEqual(['returning']);
  // The sale's own slip must be out first, so that the slip at index 1 is surely the reprint.
  await expect.poll(() => printer.slips.length).toBe(1);
  // The outdated 5.40 is handed in on purpose. The reprint must still say 5.00 and leave out the
  // line about money put on the card.
  await shared(ESCPOSReceiptPrinter).printCheckoutReceipt(null, order, { memberBalance: order.memberBalanceAfter });
  await expect.poll(() => printer.slips[1]?.text.match(/(找零|存入|余额) .*/g)?.map((line) => line.replace(/ +/, ' '))).toEqual(['找零 ￥2.40', '余额 ￥5.00']);
});

test('where nobody answers that a sale is stored, it brings its member the same', async () => {
  const { members, first } = await openMembers();
  const member = await first();
  const orders = shared(OrderService);
  // The real method is bound before the spy takes its place. The replacement stores the order
  // through it and then throws, so the order exists although the caller sees a failure; only the
  // first call behaves so.
  const add = orders.addOrder.bind(orders);
  vi.spyOn(orders, 'addOrder').mockImplementationOnce(async (...sold) => {
    await add(...sold);
    throw new Error('no answer');
  });
  const { order } = await sellTo(member);
  // In cents: 240 of change less the 40 put on the card leaves 200 to hand out, also after the
  // second attempt.
  expect(shared(SaleService).lastChange).toBe(200);
  await expect.poll(() => members.get(member.id)).toMatchObject({ total_balance: member.balance + 0.4, available_points: member.points + order.pointsEarned! });
});

test('a member is added once, and an edit changes neither money nor what it did not show', async () => {
  const { control, members } = await openMembers();
  const count = members.size;
  // The server carries out the addition but its answer is lost. saveMember must still report
  // success with null, and the count of one more member shows that no second one was made.
  control.fail('lose-answer', { action: 'add', path: 'members.php', times: 1 });
  expect(await saveMember(Member.create({ name: '新会员', memberNo: '90000001', phone: '13700000001', levelId: null, creditLimit: 200, remarks: '月结' }))).toBeNull();
  expect([members.size, members.find({ member_no: '90000001' })]).toMatchObject([count + 1, { credit_limit: 200, remarks: '月结' }]);
  // Here the answer claims success but brings no data about the new member; the cashier must still
  // get no error.
  control.fail({ status: 200, body: { success: true } }, { action: 'add', path: 'members.php', times: 1 });
  expect(await saveMember(Member.create({ name: '无编号', memberNo: '90000009', phone: '13700000009', levelId: null }))).toBeNull();
  expect(await saveMember(Member.create({ name: '重复', memberNo: '90000001', phone: '13700000002', levelId: null }))).toBe('会员已存在');

  const there = members.find({ member_no: '90000001' })!;
  // The server's row moves on while the till keeps its older copy, so a field sent back without
  // need would overwrite these newer values.
  members.change(there, { debt: 30, tags: 'vip', total_balance: 5, credit_limit: 300 });
  const here = (await getMemberByCardNo('90000001'))!;
  expect(here.id).toBe(there.id);
  // The second argument is the member as the form first showed it. Name and remarks differ from it
  // and are sent, while the credit limit does not, so the server's 300 survives the till's 200.
  // The 99s differ too but are money, which an edit must not carry.
  expect(await saveMember({ ...here, name: '改名', remarks: '', debt: 99, balance: 99 }, here)).toBeNull();
  expect(members.get(there.id)).toMatchObject({ member_name: '改名', remarks: '', debt: 30, tags: 'vip', total_balance: 5, credit_limit: 300 });
  // The till's copy takes neither the 99s of the form nor the server's 5 and 30, which no download
  // has brought yet.
  expect(await getMemberByCardNo('90000001')).toMatchObject({ name: '改名', balance: 0, debt: 0 });
});

test('what a card has paid of a sale is known by its parts: a second payment gets no fresh share of the level', async () => {
  const { control, members, first } = await openMembers();
  members.change(members.all()[0]!, { principal_balance: 500, gift_balance: 5, total_balance: 505 });
  await download();
  await shared(ProductCatalogue).load();
  // A price above 20 keeps the sale open after 8.00, so that its payments can be looked at before
  // it is settled.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 5 && price > 20)!;
  const service = shared(SaleService);
  const member = await first();
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product), member }));
  await payFor(service, { method: 'balance', cents: 800, memberCardNo: member.memberNo });
  // In cents: the 800 use up the whole gift balance of 500, and the other 300 come from the
  // principal.
  expect(await paidFromCard(service.payments)).toEqual({ principal: 300, gift: 500 });
  // The server's own record of it comes with the next download.
  const details = control.shop().records('balance_details');
  // Once the server's records carry another source type and are downloaded beside the till's own,
  // the same payment must neither be missed nor counted twice.
  for (const detail of details.all()) details.change(detail, { source_type: 'order' });
  await download();
  expect(await paidFromCard(service.payments)).toEqual({ principal: 300, gift: 500 });
});

test('nobody joins on a level that the server does not know yet, and then by its number', async () => {
  const { control, members } = await openMembers();
  // With the request dropped, the new level has only the number that the till gave it, and a
  // member sent with that would point to a level the server does not have.
  control.fail('drop', { action: 'add_level' });
  const levelId = await shared(MemberLevelService).addMemberLevel({ levelName: '钻石' });
  const member = Member.create({ name: '新会员', memberNo: '90000001', phone: '13700000001', levelId, levelName: '钻石' });
  expect(await saveMember(member)).toBe('members.level_unsent');
  control.heal();
  await upload();
  // The member object still carries the till's own number of the level. After the upload
  // saveMember has to translate it, and both sides end up with the server's number.
  expect(await saveMember(member)).toBeNull();
  const { id } = control.shop().records('member_levels').find({ level_name: '钻石' })!;
  expect([members.find({ member_no: '90000001' }), await getMemberByCardNo('90000001')]).toMatchObject([{ level_id: id }, { levelId: id, levelName: '钻石' }]);
});

test('an answer that comes after the end of the login changes nobody in the next merchant\'s shop', async () => {
  const { control, members, first } = await openMembers();
  const member = await first();
  const credit = () => moveMemberMoney({ kind: 'credit', cardNo: member.memberNo!, amount: 5, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null }, 'K1');
  const neighbours = () => database().query('SELECT id, member_name FROM members');
  await database().switchToMerchant('100002');
  // The neighbour gets the same id as the member on purpose: a late answer written by id alone
  // into the open database would change his row.
  await database().insert('members', { id: member.id, member_no: '1', member_name: '邻居', phone: '1', merchant_id: 100002 });
  const known = await neighbours();
  for (const [action, work] of [
    ['update', () => saveMember({ ...member, name: '改名' }, member)],
    ['add', () => saveMember(Member.create({ name: '新会员', memberNo: '90000001', phone: '13700000001', levelId: null }))],
    ['add_member_transaction', credit],
    ['delete', () => deleteMember(member.id!)],
  ] as const) {
    await database().switchToMerchant('100001');
    const asked = control.requests.length;
    // The function is filled in when the promise below is made, which happens at once. Until it is
    // called the server holds its answer back, so the test decides when the answer arrives.
    let answerNow = (): void => undefined;
    control.fail({ until: new Promise<void>((answered) => (answerNow = answered)) }, { action, times: 1 });
    const answer = work();
    // The request must have left while the first merchant was still logged in. Switching earlier
    // would test a call that never got as far as the server.
    await expect.poll(() => control.requests.slice(asked).some((request) => request.action === action)).toBe(true);
    await database().switchToMerchant('100002');
    answerNow();
    await answer;
    expect(await neighbours(), action).toEqual(known);
    // The second half of a debt names a member by the number.
    if (action === 'add_member_transaction') expect(members.get(member.id)).toMatchObject({ debt: member.debt });
  }
});

test('whoever is meant by the last digits is found first, by the server, here and among a trader’s customers', async () => {
  const { members } = await openMembers();
  const [row] = members.all();
  // Without an id the row gets one of its own, and the phone serves as card number unless another
  // is given. That keeps each row matching '7788' in just the one way meant for it.
  const add = (member_name: string, phone: string, more: object = {}) => members.add({ ...row, id: undefined, member_name, phone, member_no: phone, ...more });
  add('换卡', '13900007788', { member_no: '1', status: 0 });
  add('尾号', '13900007788', { member_no: '2' });
  add('7788', '13900000003');
  add('卡号', '13900000004', { member_no: '7788' });
  add('别人', '13977880005');
  const names = (found: readonly Member[]) => found.map(({ name }) => name);
  // The order goes from the closest match down: whole card number, whole name, last digits of the
  // phone, the same digits on a card with status 0, and digits in the middle of a phone. '换卡' was
  // added before '尾号', so its place is not owed to the order of adding.
  expect(names((await findMembers('7788')).members)).toEqual(['卡号', '7788', '尾号', '换卡', '别人']);
  await download();
  // Both searches in the till leave out the card with status 0; the rest keep the server's order.
  const here = ['卡号', '7788', '尾号', '别人'];
  expect([names(await searchMembers('7788')), names(await customersOf({ search: '7788', owesOnly: false }).load(0, 10))]).toEqual([here, here]);
});

test('whom the server has found buys on the terms of the level', async () => {
  const { members } = await openMembers();
  // A member on another level than number 1 is taken, so that falling back to that level would
  // show up as a wrong level or rate.
  const { member_no, level_id } = members.all().find((member) => member.level_id !== 1)!;
  const { fromServer, members: found } = await findMembers(String(member_no));
  await chooseMember(shared(SaleService), found[0]!);
  const [level] = await database().query('SELECT discount_rate FROM member_levels WHERE id = ?', [Number(level_id)]);
  // The level stores a percentage and the member a factor: 95 becomes 0.95.
  expect([fromServer, shared(SaleService).sale.member!.discountRate]).toEqual([true, Number(level!.discount_rate) / 100]);
  // Where it names none, the download has found one for the till's copy.
  await chooseMember(shared(SaleService), { ...found[0]!, levelId: null });
  expect(shared(SaleService).sale.member).toMatchObject({ levelId: level_id, discountRate: Number(level!.discount_rate) / 100 });
});

test('a member whose group is still verified pays the shelf\'s price, until the cashier vouches', async () => {
  const { members } = await openMembers();
  await platform.preferences.setBool('group_price_enabled', true);
  const { member_no } = members.change(members.all().find((member) => member.level_id !== 1)!, { group_price: { state: 'PENDING', can_enjoy: 0 } });
  const { members: found } = await findMembers(String(member_no));
  const service = shared(SaleService);
  await chooseMember(service, found[0]!);
  // While the check is pending, the level's discount and the member price must both be off;
  // leaving either one on would still sell below the shelf's price.
  expect(service.sale.member).toMatchObject({ discountRate: null, enableMemberPrice: 0 });
  // letPass returns a changed member rather than altering the sale, so the member has to be chosen
  // again before the prices follow.
  const { passed } = await letPass(service.sale.member!, service.sale.id);
  await chooseMember(service, passed!);
  expect(service.sale.member).toMatchObject({ groupPriceState: 'VALID', discountRate: service.sale.level!.discountRate / 100, enableMemberPrice: 1 });
});

test('in a shop without levels members pay its member prices, unless they are barred from them; where there are levels, or have yet to be fetched, they pay the retail price', async () => {
  const { first } = await openMembers();
  const member = { ...(await first()), levelId: null, levelName: null, discountRate: null, enableMemberPrice: null };
  const service = shared(SaleService);
  // Choosing the member prices the sale again, so the first line then shows what this buyer pays.
  const pays = async (buyer: Member): Promise<number> => (await chooseMember(service, buyer), service.sale.lines[0]!.price);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, Product.create({ id: 1, name: '茶', price: 10, memberPrice: 8 })) }));
  // The level is cleared in the till's row as well, since chooseMember fills in a missing level
  // from there.
  await database().update('members', { level_id: null }, 'id = ?', [member.id]);
  expect(await pays(member)).toBe(10);
  await database().delete('member_levels', '1');
  // The condition '1' holds for every row, so no level is left. The plain member then pays 8, the
  // barred one 10, and the one with level 3 also 10: his level shows that levels exist which the
  // till has not fetched.
  expect([await pays(member), await pays({ ...member, enableMemberPrice: 0 }), await pays({ ...member, levelId: 3 })]).toEqual([8, 10, 10]);
});

test('nothing is taken for an account where it cannot be stored first', async () => {
  const { control, members, first } = await openMembers();
  const member = await first();
  // The trigger makes every insert into pending_payments fail, as a full disk would, while the
  // rest of the database goes on working.
  await database().execute("CREATE TRIGGER full BEFORE INSERT ON pending_payments BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  expect(await recharge({ member, amount: 50, bonus: 0, packageId: null }, 'RC1', '134567890123456780')).toMatchObject({ state: 'refused', message: 'checkout.payment_not_stored' });
  expect(await adjustGiftBalance(5, member.memberNo!, '')).toMatchObject({ success: false, message: 'checkout.payment_not_stored' });
  // No trade was begun and the balance has not moved, so the failed insert stopped both calls
  // before any money was touched.
  expect([control.trades(), members.get(member.id)]).toMatchObject([[], { total_balance: member.balance }]);
});

test('a recharge brings its gifts, each as often as its limit allows, and off the shelf', async () => {
  const { control, first } = await openMembers();
  const member = await first();
  const [offer] = await database().query("SELECT recharge_config_id AS id FROM member_recharge_gift_products LIMIT 1");
  // Three are granted but only two may be fetched for one recharge, so the limit and the granted
  // quantity can be told apart. The condition '1' changes every offer.
  await database().update('member_recharge_gift_products', { quantity: 3, limit_type: 'per_recharge', limit_quantity: 2 }, '1');
  // At another till this member has fetched the gift of the first recharge there.
  await database().execute(`INSERT INTO member_gift_claim_records (merchant_id, member_id, recharge_record_id, product_id, barcode, product_name, quantity, status, claim_no, created_at)
    SELECT merchant_id, ?, 1, product_id, barcode, product_name, 2, 'claimed', 'elsewhere', '2020-01-01T00:00:00.000' FROM member_recharge_gift_products LIMIT 1`, [member.id]);
  const outcome = await recharge({ member, amount: 500.5, bonus: 50, packageId: Number(offer!.id) }, 'RC1');
  expect(outcome).toMatchObject({ state: 'done', member: { balance: member.balance + 550.5 } });
  expect(control.shop().records('member_recharge_records').find({ recharge_no: 'RC1' })).toMatchObject({ operator_id: 1001 });

  speakChinese();
  const gifts = shared(GiftClaimService);
  const [gift] = await gifts.getMemberGiftProducts(member.id!);
  // Two remain: the limit of 2 is lower than the 3 granted, and the claim made elsewhere belongs
  // to another recharge, so it takes nothing away.
  expect(gift).toMatchObject({ rechargeAmount: 500.5, remainingQuantity: 2 });
  const { id: giftProductId, productId, productName } = gift!.giftProduct;
  const claim = { memberId: member.id!, rechargeRecordId: gift!.rechargeRecordId, giftProductId: giftProductId!, productId, productName, quantity: 2, operatorName: '古丽' };
  const there = () => control.shop().records('products').get(productId)!.current_stock;
  const before = Number(there());
  // The till's stock is set apart from the server's. If the till uploaded its resulting 8.5
  // instead of the change of -2, the later comparison with the server's earlier stock would fail.
  await database().update('products', { current_stock: 10.5 }, 'id = ?', [productId]);
  // Both claims start before either has finished. One stock record and one refusal show that the
  // limit is checked against what the other has already taken.
  const [one, other] = await Promise.all([gifts.claimGift(claim), gifts.claimGift(claim)]);
  expect(await database().query('SELECT quantity_change, stock_before, stock_after FROM stock_records WHERE product_id = ?', [productId])).toEqual([{ quantity_change: -2, stock_before: 10.5, stock_after: 8.5 }]);
  expect([one.success, other]).toEqual([true, { success: false, message: '每次充值限领2个，已达上限' }]);
  expect(await gifts.getMemberGiftProducts(member.id!)).toEqual([]);
  expect(await gifts.getMemberClaimRecords(member.id!)).toMatchObject([{ productName, quantity: 2, operatorName: '古丽' }, { claimNo: 'elsewhere' }]);
  // The server tells the time in its own way; limits by the day compare it. Of the stock it is told what was taken.
  await upload();
  expect(there()).toBe(before - 2);
  await download();
  expect((await gifts.getMemberClaimRecords(member.id!))[0]!.createdAt).toMatch(/^\d{4}-\d\d-\d\dT/);

  // With the limit gone only the granted quantity counts: 5 less the 2 already fetched leaves 3,
  // so 5 are refused and 3 go through.
  await database().update('member_recharge_gift_products', { quantity: 5, limit_type: 'none' }, '1');
  expect(await gifts.claimGift({ ...claim, quantity: 5 })).toEqual({ success: false, message: '该赠品只剩3个可领' });
  expect(await gifts.claimGift({ ...claim, quantity: 3 })).toMatchObject({ success: true });

  // The time is stored here as seconds, which must be understood as well as text. Thirty days
  // after 1 January 2000 is 31 January. All 5 gifts are gone by now, yet the message must speak of
  // the expiry.
  await database().update('member_recharge_records', { created_at: new Date(2000, 0, 1).getTime() / 1000 }, "recharge_no = 'RC1'");
  expect((await gifts.claimGift(claim)).message).toMatch(/^该赠品已过期（有效期至 2000-01-31）/);
});

test('coupons are given to all who were chosen, or to nobody where there are too few', async () => {
  speakChinese();
  const { control, first } = await openMembers();
  const coupons = shared(CouponService);
  const template = CouponTemplate.fromJson({ template_name: '满100减10', coupon_type: 'discount', discount_value: 10, min_amount: 100, total_quantity: 5, valid_days: 30 });
  const id = await coupons.addCouponTemplate(template);
  const { id: memberId } = await first();
  expect(await coupons.distributeCoupons(id, 1, { type: 'allMembers' })).toMatchObject({ success: false, message: expect.stringMatching(/^剩余优惠券不足，需要 \d+ 张，剩余 5 张$/) });
  // An empty list of levels means nobody; read as no restriction, it would hand coupons to every
  // member.
  expect(await coupons.distributeCoupons(id, 1, { type: 'byLevel', levelIds: [] })).toMatchObject({ message: '没有找到符合条件的会员' });
  expect(await coupons.distributeCoupons(id, 2, { type: 'specifiedMembers', memberIds: [memberId!] })).toEqual({ success: true, message: '成功发放给 1 位会员，每人 2 张', successCount: 1, failCount: 0 });
  expect((await first()).coupons?.filter(({ name }) => name === '满100减10')).toHaveLength(2);
  // As the server lists members.
  await chooseMember(shared(SaleService), { ...(await first()), coupons: null });
  expect(shared(SaleService).sale.member!.coupons).toEqual((await first()).coupons);
  await upload();
  // Only the 2 coupons really given are counted; the two refused attempts before them have used up
  // nothing of the 5.
  expect(control.shop().records('coupon_templates').find({ template_name: '满100减10' })).toMatchObject({ issued_quantity: 2 });
  await coupons.deleteCouponTemplate(id);
  expect((await coupons.getCouponTemplates()).some((known) => known.templateName === '满100减10')).toBe(false);
});

test('an undecided correction tells the figure as it stands, and is carried out by itself', async () => {
  const { control, members, first } = await openMembers();
  speakChinese();
  const { id, memberNo, giftBalance } = await first();
  control.fail('drop', { action: 'adjust_gift_balance', times: 1 });
  expect(await adjustGiftBalance(5, memberNo!, '补赠')).toMatchObject({ success: false, message: `网络异常，结果待确认，系统会自动核对，请勿重复操作（当前赠送: ¥${giftBalance.toFixed(2)}）` });
  // While the first correction is undecided a second on the same card is turned away, whatever its
  // amount, as its outcome could not be told apart from the first.
  expect(await adjustGiftBalance(-1000, memberNo!, '')).toMatchObject({ success: false, message: '操作繁忙，请稍后重试' });
  await askAgain();
  await expect.poll(() => members.get(id)).toMatchObject({ gift_balance: giftBalance + 5 });
  // The same -1000 now gets as far as the balance check, which shows that the card is free again,
  // and the figure told includes the 5 just added.
  expect(await adjustGiftBalance(-1000, memberNo!, '')).toMatchObject({ success: false, message: `赠送余额不足，当前赠送: ¥${(giftBalance + 5).toFixed(2)}` });
  expect((await getMemberTransactions(id!))[0]).toMatchObject({ type: 'adjust', amount: 5, remark: '补赠' });

  // Another till changes the balance meanwhile: nobody can tell any longer, and nobody is asked.
  control.fail('drop', { action: 'adjust_gift_balance', times: 1 });
  await adjustGiftBalance(1, memberNo!, '');
  // The new gift balance is set from outside, so it no longer shows whether the undecided 1
  // arrived. The correction of 2 must then be accepted, or the card would stay blocked for good.
  members.change(members.get(id)!, { gift_balance: 40, total_balance: 400 });
  await askAgain();
  expect(await adjustGiftBalance(2, memberNo!, '')).toMatchObject({ success: true });
});

test('a live code names its member, and tags reach the server', async () => {
  const { control, members, first } = await openMembers();
  const known = await first();
  const { id, phone } = known;
  // The member is removed from the till's copy, and choosing them as the server knows them has to
  // put the row back, balance included.
  await database().delete('members', 'id = ?', [id]);
  await chooseMember(shared(SaleService), known);
  await expect.poll(first).toMatchObject({ id, balance: known.balance });
  expect(await verifyMemberPayCode(`66${phone}12345`)).toMatchObject({ success: true, member: { id } });
  // A success that names no member must not pass as one; the cashier is asked to try again.
  control.fail({ status: 200, body: { success: true, data: {} } }, { action: 'verifyPayCode', times: 1 });
  expect(await verifyMemberPayCode(`66${phone}12345`)).toEqual({ success: false, message: 'members.try_again' });
  expect(await verifyMemberPayCode('661390000000012345')).toEqual({ success: false, message: '支付码已失效' });
  expect(await verifyMemberPayCode(`MEMBER_100001_${id}_1000_x`)).toEqual({ success: false, message: 'members.pay_code_old' });
  // These figures leave one word to add: 1 visit gives 'new_member', 50 spent is no 'low_value'
  // below 3 visits, and without a last purchase or a birthday no word about either comes up. The
  // word already there stays in front.
  await database().update('members', { total_times: 1, total_amount: 50, total_balance: 0, available_points: 0, last_consume_at: null, birthday: null, tags: '老客户' }, 'id = ?', [id]);
  expect(await shared(MemberTagService).autoTagMember(id!)).toEqual(['老客户', 'new_member']);
  expect(members.get(id)).toMatchObject({ tags: '老客户,new_member' });
});
