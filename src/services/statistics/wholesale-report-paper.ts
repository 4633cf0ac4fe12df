/*
 * Turns one tab of a finished wholesale report into rows for a spreadsheet, a page of titled
 * sections or the bytes of a receipt. Small row builders format the figures once, and two tables
 * keyed by tab put those rows under their headings, while the receipt picks its rows with a
 * condition per tab. Nothing here queries the database or changes the report. Cells are matched by
 * position alone, so a new column in a row builder has to be followed through the headings and the
 * receipt.
 */
import dayjs from 'dayjs';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { localDateText, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { Slip } from '../printing/slip';
import type { TradePayment, WholesaleReport } from './wholesale-report';

// A part of the wholesale report for printers and spreadsheets. Paper knows Chinese only.

const reportTitles = { overview: '销售概览', customer: '客户分析', product: '商品分析', debt: '欠款管理', payment: '收款统计' } as const;

export type ReportTab = keyof typeof reportTitles;

export interface ReportPrintout {
  tab: ReportTab;
  report: WholesaleReport;
  /** How the period is called. */
  range: string;
}

const reportTitle = ({ tab }: ReportPrintout): string => `批发报表 - ${reportTitles[tab]}`;
/**
 * The first 19 characters of YYYY-MM-DDTHH:mm:ss end with the seconds; the T becomes a space.
 */
const factsOf = ({ range }: ReportPrintout): string[] => [`日期范围: ${range}`, `打印时间: ${localTimeText().slice(0, 19).replace('T', ' ')}`];

const money = (cents: number): string => `¥${Money.display(cents)}`;
/** Whole where it can be. */
export const quantityText = (quantity: number, unit: string): string => `${Number.isInteger(quantity) ? quantity : quantity.toFixed(2)}${unit || '个'}`;

const paymentNames: Readonly<Record<TradePayment, string>> = { cash: '现金', scan: '扫码', credit: '挂账', balance: '余额' };
/**
 * The key order of the names above is the order of the payment rows on each output.
 */
const ways = Object.keys(paymentNames) as TradePayment[];

export const paidInAll = ({ paid }: WholesaleReport): number => ways.reduce((sum, way) => sum + paid[way], 0);
/** In percent; nothing of nothing is nothing. */
export const shareOf = (part: number, all: number): string => (all > 0 ? (part / all) * 100 : 0).toFixed(1);

/**
 * Cells may stay numbers, as ranks and order counts do; an empty row is a spacer in a spreadsheet.
 */
type Rows = readonly (readonly (string | number)[])[];

/**
 * The average is 0 where there are no orders, which avoids a division by zero. A profit of null
 * drops its row altogether, so readers must not count on a fixed number of rows.
 */
const figures = (report: WholesaleReport): Rows => [
  ['销售额', money(report.sales)],
  ['订单数', `${report.orders} 单`],
  ['客单价', money(report.orders ? report.sales / report.orders : 0)],
  ...(report.profit === null ? [] : [['毛利润', money(report.profit)]]),
  ['总欠款', money(report.debt)],
];
const payments = ({ paid }: WholesaleReport): Rows => ways.map((way) => [paymentNames[way], money(paid[way])]);
/**
 * With 7500 of 10000 cents in cash the last cell is 75.0%. Each share is rounded by itself, so
 * three equal ones add up to 99.9.
 */
const shares = (report: WholesaleReport): Rows => ways.map((way) => [paymentNames[way], money(report.paid[way]), `${shareOf(report.paid[way], paidInAll(report))}%`]);
/**
 * Five cells: rank, name, phone, orders, amount. The page and the receipt leave the phone out by
 * its position.
 */
const customers = ({ bestCustomers }: WholesaleReport): Rows => bestCustomers.map(({ name, phone, orders, amount }, index) => [index + 1, name ?? '散客', phone, orders, money(amount)]);
const goods = ({ bestGoods }: WholesaleReport): Rows => bestGoods.map(({ name, quantity, unit, sales }, index) => [index + 1, name, quantityText(quantity, unit), money(sales)]);
const debtors = (report: WholesaleReport): Rows => report.debtors.map(({ name, phone, debt }) => [name, phone || '-', money(debt)]);

const dayText = (day: Date): string => `${day.getMonth() + 1}/${day.getDate()}`;
/**
 * The period ends before `until`, so the last day shown is the one before: from May 1 until May 8
 * reads 5/1 - 5/7.
 */
const daysText = ({ from, until }: WholesaleReport['period']): string => `${dayText(from)} - ${dayText(dayjs(until).subtract(1, 'day').toDate())}`;

/**
 * The debt sheet names no period, because debts are those of now.
 */
const sheets: Readonly<Record<ReportTab, (printout: ReportPrintout) => Rows>> = {
  overview: ({ report, range }) => [['日期范围', `${range} (${daysText(report.period)})`], [], ['核心指标'], ...figures(report), [], ['收款方式'], ...payments(report)],
  customer: ({ report, range }) => [['日期范围', range], [], ['排名', '客户名称', '电话', '订单数', '销售额'], ...customers(report)],
  product: ({ report, range }) => [['日期范围', range], [], ['排名', '商品名称', '销量', '销售额'], ...goods(report)],
  debt: ({ report }) => [['总欠款', money(report.debt)], [], ['客户名称', '电话', '欠款金额'], ...debtors(report)],
  payment: ({ report, range }) => [['日期范围', range], [], ['收款总额', money(paidInAll(report))], [], ['支付方式', '金额', '占比'], ...shares(report)],
};

/** For spreadsheets. */
export const reportRows = (printout: ReportPrintout): Rows => [[reportTitle(printout)], ...sheets[printout.tab](printout)];

/**
 * Named after the first day of the period only, so two periods with the same start get the same
 * name.
 */
export const workbookName = ({ tab, report }: ReportPrintout): string => `${reportTitles[tab]}_${localDateText(report.period.from).replaceAll('-', '')}.xlsx`;

export interface ReportSection {
  title: string;
  /** A figure that stands above the table: the one that all is about, or one more. */
  total?: string;
  note?: string;
  head?: readonly string[];
  rows: Rows;
}

const sections: Readonly<Record<ReportTab, (report: WholesaleReport) => readonly ReportSection[]>> = {
  overview: (report) => [{ title: '核心指标', rows: figures(report) }, { title: '收款方式', rows: payments(report) }],
  // The empty place in the pattern skips the phone, which leaves four cells for the four headings.
  customer: (report) => [{ title: '客户销售排行', head: ['排名', '客户', '订单数', '销售额'], rows: customers(report).map(([rank, name, , ...rest]) => [rank!, name!, ...rest]) }],
  product: (report) => [{ title: '商品销售排行', head: ['排名', '商品', '销量', '销售额'], rows: goods(report) }],
  debt: (report) => [{ title: '欠款客户列表', note: `总欠款: ${money(report.debt)}`, head: ['客户', '电话', '欠款'], rows: debtors(report) }],
  payment: (report) => [{ title: '收款统计', total: `收款总额: ${money(paidInAll(report))}`, head: ['支付方式', '金额', '占比'], rows: shares(report) }],
};

export interface ReportPage {
  title: string;
  facts: readonly string[];
  sections: readonly ReportSection[];
}

/** For A4 and dot-matrix printers. */
export const reportPage = (printout: ReportPrintout): ReportPage => ({ title: reportTitle(printout), facts: factsOf(printout), sections: sections[printout.tab](printout.report) });

export function reportReceipt(printout: ReportPrintout, printer: PrinterConfigModel): Uint8Array {
  const { tab, report } = printout;
  const slip = new Slip(printer);
  // Reads two cells of a row and drops the rest, so rows with a share would lose it here.
  const pairs = (rows: Rows): void => rows.forEach(([label, figure]) => slip.pair(String(label), String(figure)));
  // Expects rank, name, count and amount in this order; goods come that way, customers are
  // rearranged below.
  const ranking = (rows: Rows): void => rows.forEach(([rank, name, count, amount]) => slip.row(`${rank} ${name}`, String(count), String(amount)));
  slip.heading('medium', reportTitle(printout)).align('left');
  factsOf(printout).forEach((fact) => slip.line(fact));
  slip.rule();
  if (tab === 'overview') pairs([...figures(report), ...payments(report)]);
  if (tab === 'payment') pairs(payments(report));
  if (tab === 'customer') ranking(customers(report).map(([rank, name, , orders, amount]) => [rank!, name!, `${orders}单`, amount!]));
  if (tab === 'product') ranking(goods(report));
  // The total goes first, then one line per debtor without the phone.
  if (tab === 'debt') pairs([['总欠款', money(report.debt)], ...debtors(report).map(([name, , debt]) => [name!, debt!])]);
  return slip.rule().feed(3).bytes;
}
