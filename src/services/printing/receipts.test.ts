/*
 * Prints each kind of slip on a simulated printer and compares the text on the paper. Most tests
 * go through `printed`, which starts a till, sets up a printer of the wanted width, runs one print
 * and returns the slip as text. The last ones feed bytes to the simulated paper directly.
 * Snapshots hold whole slips, so a change of one column shows; the clock stands still to keep the
 * printed times fixed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Paper } from '../../../demo/devices/paper';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import { Order, OrderItem } from '../../models/order';
import { ReceiptTemplateFactory } from '../../models/receipt-template-factory';
import { forEachElement } from '../../models/receipt-template-model';
import { shared } from '../../utils/registry';
import { ESCPOSReceiptPrinter } from './escpos-receipt-printer';
import { PrinterConfigService } from './printer-config-service';
import { ReceiptTemplateService } from './receipt-template-service';
import { Slip } from './slip';
import { EscPosCommands, TsplCommands } from './test-print-data';

// Only Date is replaced: pauses, timeouts and polling keep their real timers, or printing would
// wait forever. The month counts from 0, so this is 1 March.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 1, 21, 30, 5) }));
afterEach(() => void vi.useRealTimers());

/**
 * One item at a member price, one below its original price, and one that is both a gift and at a
 * member price: that last one is marked as a gift.
 */
const items = [
  OrderItem.create({ productId: 1, productName: '红富士苹果', price: 12.8, quantity: 0.385, subtotal: 4.92, unit: '公斤', isMemberPrice: true }),
  OrderItem.create({ productId: 2, productName: '散装糖', price: 20, quantity: 0.385, subtotal: 7.7, unit: '件', originalPrice: 22, remarks: '微辣, 少糖' }),
  OrderItem.create({ productId: 3, productName: '可乐500ml', price: 3, quantity: 12, subtotal: 36, unit: '瓶', isMemberPrice: true, isGift: true }),
];
/**
 * The sums fit together: 40 in cash, 2 by scan and 0.50 in points make the 42.50 to pay, and 50
 * paid less 7.50 change is 42.50 too.
 */
const sale = {
  orderNo: '202603011405091234',
  createdAt: new Date(2026, 2, 1, 14, 5, 9),
  storeName: '老王水果店',
  employeeName: '101',
  memberId: 5,
  memberNo: '8001',
  memberName: '李雷',
  memberPhone: '13812345678',
  totalAmount: 46.7,
  discountAmount: 4.2,
  finalAmount: 42.5,
  paidAmount: 50,
  changeAmount: 7.5,
  cashAmount: 40,
  scanAmount: 2,
  pointsDiscount: 0.5,
  paymentMethod: 'mixed',
  status: 'paid',
  items,
};
/**
 * What the order itself doesn't hold about the member is handed to the print on its own.
 */
const figures = { memberBalance: 88.5, memberLevel: '金卡', memberPoints: 120, memberPointsEarned: 12.5 };

/**
 * The callback runs only after the till and its printer are ready, so services must be looked up
 * inside it and not before.
 */
async function printed(paperWidth: 58 | 80, print: (printer: ESCPOSReceiptPrinter) => Promise<boolean>): Promise<string> {
  await startTill();
  const { printer } = await setUpPrinter({ paperWidth });
  expect(await print(shared(ESCPOSReceiptPrinter))).toBe(true);
  // The paper may arrive after the print has reported success, hence the polling. The list has to
  // match in length as well: exactly one slip, and it is cut.
  await expect.poll(() => printer.slips).toMatchObject([{ isCut: true }]);
  // Printing a slip must not open the cash drawer by itself.
  expect(printer.drawerPulses).toBe(0);
  // The line breaks at both ends let the snapshots begin and end on lines of their own.
  return `\n${printer.slips[0]!.text}\n`;
}

test('the receipt of a sale in the usual layout', async () => {
  // The original price is 4.92 + 22 × 0.385 + 36 = 49.39, with the second item at its price before
  // the reduction; less the 42.50 to pay, that leaves a discount of 6.89. The number of goods
  // counts lines, so it is 3 in spite of the 12 bottles. Without a cashier's name the order's own
  // employee is printed.
  expect(await printed(80, (till) => till.printCheckoutReceipt(null, Order.create(sale), figures))).toMatchInlineSnapshot(`
    "
                  老王水果店
    ------------------------------------------------
    订单号: 202603011405091234
    时间: 2026-03-01 14:05:09
    收银员: 101
    ------------------------------------------------
    商品名称/数量/单位                 单价     小计
    红富士苹果
    [会员]0.385公斤                   12.80     4.92
    散装糖
    [优]0.385件                       20.00     7.70
    微辣+少糖
    可乐500ml
    [赠]12瓶                           3.00    36.00
    商品总数: 3件
    ------------------------------------------------
    原价                                     ￥49.39
    优惠                                     -￥6.89
                                       实收: ￥50.00
    找零                                      ￥7.50
    支付方式                                组合支付
      现金                                   ￥40.00
      扫码                                    ￥2.00
      积分                                    ￥0.50
    ------------------------------------------------
                        会员信息
    手机号                               138****5678
    积分                                       120分
    本次积分                                +12.50分
    余额                                     ￥88.50
    ------------------------------------------------
                     Welcome back!
    "
  `);
});

test('a receipt with everything that a template can print, on narrow paper; no remark commands the printer', async () => {
  // Keeps the id of template A, the one in use, and turns on every element it can have.
  const everything = { ...ReceiptTemplateFactory.createDefaultTemplateA(), ...forEachElement(() => ({ enabled: true, fontSize: 'normal' as const, customValue: null, imagePath: null })) };
  // Name and phone are empty, so the member block shows neither. The remark hides the command that
  // opens a drawer: its control characters are dropped, the letter p stays as text, and the emoji
  // becomes question marks.
  const order = Order.create({
    ...sale,
    memberName: '',
    memberPhone: '',
    dailySerial: 7,
    tableName: 'A3',
    areaName: '大厅',
    guestCount: 2,
    pickupNo: '12',
    priceAdjustment: -1.5,
    remarks: '不要香菜\u001bp\u0000🌶',
  });
  const text = await printed(58, async (till) => {
    // Has to come first: before the templates are loaded the service has none, and updating an
    // unknown one changes nothing.
    await shared(ReceiptTemplateService).initialize();
    await shared(ReceiptTemplateService).updateTemplate(everything);
    return till.printCheckoutReceipt('小张', order, figures);
  });
  // The price change of -1.50 has its own line and is taken out of the discount: 6.89 - 1.50 =
  // 5.39, and 49.39 - 5.39 - 1.50 is again 42.50. The name passed in replaces the order's
  // employee, and serial 7 is filled up to four digits.
  expect(text).toMatchInlineSnapshot(`
    "
                销售小票

               老王水果店
    --------------------------------
    订单号: 202603011405091234
    桌台: 大厅 A3
    取餐号: 12
    就餐人数: 2人
    时间: 2026-03-01 14:05:09
    收银员: 小张
    流水号: 0007
    --------------------------------
    商品名称/数量/单位   单价   小计
    红富士苹果
    [会员]0.385公斤     12.80   4.92
    散装糖
    [优]0.385件         20.00   7.70
    微辣+少糖
    可乐500ml
    [赠]12瓶             3.00  36.00
    商品总数: 3件
    --------------------------------
    原价                     ￥49.39
    优惠                     -￥5.39
                       实收: ￥50.00
    找零                      ￥7.50
    支付方式                组合支付
      现金                   ￥40.00
      扫码                    ￥2.00
      积分                    ￥0.50
    改价                     ￥-1.50
    备注: 不要香菜p？？
    --------------------------------
                会员信息
    卡号                        8001
    等级                        金卡
    积分                       120分
    本次积分                +12.50分
    余额                     ￥88.50
    --------------------------------
               老王水果店
            扫码开具电子发票

           202603011405091234
    "
  `);
});

test.each([
  [58, 'medium'],
  [58, 'large'],
  [80, 'large'],
] as const)('on paper of %i mm every figure stays whole, however large a template wants it: %s', async (paperWidth, fontSize) => {
  const template = { ...ReceiptTemplateFactory.createDefaultTemplateA(), ...forEachElement(() => ({ enabled: true, fontSize, customValue: null, imagePath: null })) };
  // Long amounts in large type are the hard case for narrow paper. The order's total, not the
  // 49.39 of its items, is the original price here.
  const order = Order.create({ ...sale, totalAmount: 123456.7, finalAmount: 122232.7, paidAmount: 12345, changeAmount: 100, priceAdjustment: 10.5 });
  const text = await printed(paperWidth, async (till) => {
    await shared(ReceiptTemplateService).initialize();
    await shared(ReceiptTemplateService).updateTemplate(template);
    return till.printCheckoutReceipt(null, order, { ...figures, memberBalance: 1000 });
  });
  // The line break belongs to the check: the number must end its line unbroken.
  expect(text).toContain('订单号: 202603011405091234\n');
  // Only the first run of spaces is shortened, which is the gap between label and amount. An
  // amount split over two lines would not match the list below.
  const amounts = text.split('\n').filter((line) => line.includes('￥')).map((line) => line.trim().replace(/ +/, ' '));
  // The discount follows from the rest: 123456.70 - 1234.50 + 10.50 = 122232.70. A price change
  // upwards carries a plus sign.
  expect(amounts).toEqual(['原价 ￥123456.70', '优惠 -￥1234.50', '实收: ￥12345.00', '找零 ￥100.00', '现金 ￥40.00', '扫码 ￥2.00', '积分 ￥0.50', '改价 +￥10.50', '余额 ￥1000.00']);
});

test('who buys on credit reads what is owed', async () => {
  const order = Order.create({ ...sale, paymentMethod: 'credit', status: 'pending', paidAmount: 0, changeAmount: 0 });
  // Nothing has been paid, so the 42.50 to pay stands as owed. The payment method follows
  // directly, with no line for change between them.
  expect(await printed(80, (till) => till.printCheckoutReceipt(null, order))).toMatch(/挂账: ￥42\.50\n支付方式 +挂账/);
});

test('without a template the receipt is plain', async () => {
  const text = await printed(58, async (till) => {
    await shared(ReceiptTemplateService).initialize();
    // Any id is accepted. One that no template has leaves the service without a current template,
    // and the print falls back to its plain layout.
    await shared(ReceiptTemplateService).setCurrentTemplate('gone');
    return till.printCheckoutReceipt(null, Order.create(sale));
  });
  // The plain layout leaves out remarks, discounts and the member, shows the time without seconds
  // and writes a quantity of 12 as 12.0.
  expect(text).toMatchInlineSnapshot(`
    "
            销售小票

    --------------------------------
    订单号: 202603011405091234
    时间: 2026-03-01 14:05
    收银员: 101
    --------------------------------
    红富士苹果
      0.385 x 12.80  4.92
    散装糖
      0.385 x 20.00  7.70
    可乐500ml
      12.0 x 3.00  36.00
    --------------------------------
    合计: 42.50
    "
  `);
});

test('a refund', async () => {
  // Three shapes of a line: amount as a number, other field names with the quantity as text, and
  // nothing at all. The empty one still prints, with no name, one piece and ￥0.00.
  const lines = [{ productName: '新疆阿克苏冰糖心红富士苹果大果礼盒装', quantity: 0.385, amount: 4.92 }, { product_name: '可乐500ml', quantity: '2', subtotal: 6 }, {}];
  const refund = { operatorName: '101', items: lines, orderNo: '202603011405091234', time: new Date(2026, 1, 28, 9, 5), amount: 10.92, ways: ['现金 ¥5.92', '积分 500 ¥5.00'], type: '' };
  // The long name is cut after 14 characters instead of running on. The second way of refund
  // stands under the first, and the narrow ¥ of the input becomes the wide ￥. The time is the one
  // passed in, not the clock's.
  expect(await printed(58, (till) => till.printRefundReceipt(refund))).toMatchInlineSnapshot(`
    "
            退款凭证

    ================================
    原订单号: 202603011405091234
    退款时间: 2026-02-28 09:05:00
    操作员: 101
    退款方式: 现金 ￥5.92
              积分 500 ￥5.00
    ================================
    退款商品:
    --------------------------------
    新疆阿克苏冰糖心红富士苹果大
      x0.385  ￥4.92
    可乐500ml
      x2.0  ￥6.00

      x1  ￥0.00
    --------------------------------
           退款金额: ￥10.92

       退款已完成，请妥善保管凭证
    "
  `);
});

test('a shift', async () => {
  // Most figures are missing on purpose, and so is the end of the shift.
  const report = { shiftNo: 12, cashierName: '小张', startTime: '2026-03-01 08:00', scanIncome: 100, totalSales: 100, cashRefund: 12.5, totalRefund: 12.5 };
  // Missing figures print as zero and the missing end time as nothing after its label. Refunds
  // carry a minus sign even at zero. Only the printing time at the bottom comes from the clock.
  expect(await printed(58, (till) => till.printShiftReport(report))).toMatchInlineSnapshot(`
    "
              交班单

    --------------------------------
    班次: 12
    收银员: 小张
    开始时间: 2026-03-01 08:00
    结束时间: 
    --------------------------------
                收银统计
    微信收入                  ￥0.00
    支付宝收入                ￥0.00
    云闪付/扫码收入         ￥100.00
    现金收入                  ￥0.00
    实收合计                ￥100.00
    --------------------------------
                充值统计
    充值金额                  ￥0.00
    赠送金额                  ￥0.00
    --------------------------------
                退款统计
    会员退款                 -￥0.00
    现金退款                -￥12.50
    微信退款                 -￥0.00
    支付宝退款               -￥0.00
    云闪付/扫码退款          -￥0.00
    退款合计                -￥12.50
    ================================
    应交现金                  ￥0.00

       打印时间: 2026-03-01 21:30
    "
  `);
});

test('a recharge', async () => {
  // 0.1 + 0.2 is slightly more than 0.3 in floating point; the slip must still say ￥0.30.
  const recharge = { rechargeNo: 'R1', operatorName: '101', memberName: '李雷', memberPhone: '13812345678', paymentMethod: 'wechat', amount: 0.1, giftAmount: 0.2, balanceAfter: 88.8, storeName: '老王水果店' };
  // No time is passed in, so the clock's is printed. The phone number is masked in the middle.
  expect(await printed(58, (till) => till.printRechargeReceipt(recharge))).toMatchInlineSnapshot(`
    "
               老王水果店

            会员充值

    ================================
    充值单号: R1
    充值时间: 2026-03-01 21:30:05
    操作员: 101
    --------------------------------
    会员姓名: 李雷
    手机号码: 138****5678
    --------------------------------
    支付方式                    微信
    充值金额                  ￥0.10
    赠送金额                  ￥0.20
    ================================
        到账: ￥0.30

           当前余额: ￥88.80

             感谢您的充值！
    "
  `);
});

test('a gift that is handed out', async () => {
  const handover = { title: '赠品领取', items: [{ name: '鲜鸡蛋10枚', quantity: 2, unit: '个' }], payment: '充值赠品', member: '李雷 (13812345678)', referenceNo: 'GC1' };
  // This print answers with an object instead of a boolean, so its state is turned into the true
  // that the helper expects. The member is ready text and is printed as it was passed.
  expect(await printed(58, async (till) => (await till.printHandover(handover)).state === 'printed')).toMatchInlineSnapshot(`
    "
             tamsu收银系统

            赠品领取

    ================================
    单号: GC1
    时间: 2026-03-01 21:30:05
    会员: 李雷 (13812345678)
    --------------------------------
    鲜鸡蛋10枚                   2个
    --------------------------------
    支付方式                充值赠品
    "
  `);
});

test('redeemed coupons', async () => {
  // Amounts arrive as text in hundredths: 1990 becomes ￥19.90, and what is no number becomes
  // ￥0.00.
  const coupons = [
    { success: true, sku_title: '双人水果拼盘下午茶套餐', origin_code: '8812', pay_amount: '1990' },
    { success: false, pay_amount: '?', message: '该券已经被使用过了不能再次核销' },
  ];
  const verification = { products: [{ product_name: '水果拼盘', quantity: 1 }], operatorName: '101', coupons, store: 'P9', totalPaid: 1990 };
  // The coupon without a title gets a general name, and without a code it has no line for one.
  // Title and message are cut to fit. Only the successful coupon counts in the total, so it says
  // 1.
  expect(await printed(58, (till) => till.printDouyinVerifyReceipt(verification))).toMatchInlineSnapshot(`
    "
        抖音团购核销

    ================================
    核销时间: 2026-03-01 21:30:05
    操作员: 101
    门店: P9
    ================================
    核销券明细:
    --------------------------------
    [已核销] 双人水果拼盘下
      券码: 8812
      实付: ￥19.90
    [失败] 团购券
      实付: ￥0.00
      说明: 该券已经被使用过
    --------------------------------
    套餐商品:
      水果拼盘  x1
    --------------------------------
               核销 1 张
            实付合计 ￥19.90

        本单为抖音团购券核销凭证
          款项已由抖音平台收取
    "
  `);
});

test('a test page', async () => {
  // The template is passed in directly and never stored; the page shows its name and a fixed text.
  // The rule stays 32 columns wide on this 48-column paper.
  expect(await printed(80, (till) => till.printTemplateTestReceipt(shared(PrinterConfigService).getDefaultConfig()!, ReceiptTemplateFactory.createDefaultTemplateB()))).toMatchInlineSnapshot(`
    "
                       Template B
    --------------------------------
    测试打印
    中文测试: 拖把, 拖鞋, 商品编码
    时间: 2026-03-01 21:30:05.000
    "
  `);
});

// The bars around a number are how the simulated paper shows a barcode; without them it was
// printed as text. On 80 mm the 22 characters ending in -2 still fit, while the 23 ending in 9a55
// don't. Chinese characters can't be encoded, and on 58 mm even A-12 stays text.
test.each([
  [80, '202603011405091234', '|||| 202603011405091234 ||||'],
  [80, 'A-12', '|||| A-12 ||||'],
  [80, 'order_1', '|||| order_1 ||||'],
  [80, 'TC17651234567891234', '|||| TC17651234567891234 ||||'],
  [80, 'MP202603011405091234-2', '|||| MP202603011405091234-2 ||||'],
  [80, '订单1', '订单1'],
  [80, '0d9cf4a2-6e1b-4b4c', '|||| 0d9cf4a2-6e1b-4b4c ||||'],
  [80, '0d9cf4a2-6e1b-4b4c-9a55', '0d9cf4a2-6e1b-4b4c-9a55'],
  [58, 'A-12', 'A-12'],
])('on paper of %i mm the order number %s can be scanned where there is room', (paperWidth, code, text) => {
  // The simulated paper has 48 columns in every case; only the slip knows the width being tried.
  expect(new Paper(48, new Slip({ paperWidth, blankLines: 0 }).barcode(code).bytes).slips[0]!.text).toBe(text);
});

test('what the settings print on a new USB printer', () => {
  // These bytes are built without a till or a set-up printer, so they go straight to a simulated
  // paper of 32 columns.
  const { slips } = new Paper(32, EscPosCommands.buildTestPrintData());
  expect(slips).toMatchObject([{ isCut: true, text: expect.stringMatching(/^ +USB免驱打印测试\n[^]+打印时间: 2026-03-01 21:30:05\n\n打印内容:\nUSB免驱打印测试\n/) }]);
  // Label commands are plain text, so they can be compared after decoding. The encoding matters
  // for the Chinese words, and each command, the last one too, ends with a line break.
  expect(new TextDecoder('gbk').decode(TsplCommands.buildLabelData())).toBe(`SIZE 40 mm,30 mm
GAP 2 mm,0
CLS
TEXT 10,10,"TSS24.BF2",0,1,1,"测试打印"
TEXT 10,50,"TSS24.BF2",0,1,1,"2026-03-01 21:30:05"
TEXT 10,90,"TSS24.BF2",0,1,1,"USB免驱打印测试"
PRINT 1
`);
});
