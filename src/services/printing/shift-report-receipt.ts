/*
 * Turns a loose record into a printed statement: who and when, income, top-ups, refunds, then the
 * cash to hand over. Small closures over one Slip look the fields up by name, so a misspelt name
 * shows as blank or zero instead of failing. Totals are printed as they come and not added up
 * here.
 */
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { type JsonRecord, text } from '../../models/read-json';
import { figureOf } from './refund-receipt';
import { Slip } from './slip';
import { minuteText, yuan } from './slip-text';

/** What a cashier hands over at the end of a shift, or a day's sums under the same names. */
export function shiftReportReceipt(report: JsonRecord, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer);
  const section = (title: string) => slip.align('center').bold(true).line(title).bold(false).align('left');
  // A missing or null field counts as 0, but a value that cannot be read as a number throws in
  // figureOf, and no slip comes out.
  const figure = (label: string, name: string, sign = '') => slip.pair(label, `${sign}${yuan(figureOf(report[name]) ?? 0)}`);
  const line = (label: string, name: string) => slip.line(`${label}: ${text(report[name]) ?? ''}`);

  slip.align('center').size('medium').bold(true).line('交班单').feed().size('normal').bold(false).align('left').rule();
  line('班次', 'shiftNo');
  line('收银员', 'cashierName');
  line('开始时间', 'startTime');
  line('结束时间', 'endTime');
  slip.rule();
  section('收银统计');
  figure('微信收入', 'wechatIncome');
  figure('支付宝收入', 'alipayIncome');
  figure('云闪付/扫码收入', 'scanIncome');
  figure('现金收入', 'cashIncome');
  slip.bold(true);
  figure('实收合计', 'totalSales');
  slip.bold(false).rule();
  section('充值统计');
  figure('充值金额', 'totalRecharge');
  figure('赠送金额', 'giftAmount');
  slip.rule();
  section('退款统计');
  figure('会员退款', 'memberRefund', '-');
  figure('现金退款', 'cashRefund', '-');
  figure('微信退款', 'wechatRefund', '-');
  figure('支付宝退款', 'alipayRefund', '-');
  figure('云闪付/扫码退款', 'scanRefund', '-');
  slip.bold(true);
  figure('退款合计', 'totalRefund', '-');
  // Tall letters are twice as high but no wider, so pair can still spread the line over the full
  // width.
  slip.bold(false).rule('=').size('tall').bold(true);
  figure('应交现金', 'shouldPayCash');
  slip.size('normal').bold(false);
  // Zero leaves the line out, as a missing value does.
  if (figureOf(report.openCash)) figure('待入账现金', 'openCash');
  slip.feed();
  return slip.align('center').line(`打印时间: ${minuteText()}`).align('left').feed(3).bytes;
}
