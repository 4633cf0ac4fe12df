import dayjs from 'dayjs';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { localDateText, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { Slip } from '../printing/slip';
import type { TradePayment, WholesaleReport } from './wholesale-report';

// A part of the wholesale report for printers, browsers and spreadsheets. Paper knows Chinese only.

const reportTitles = { overview: '销售概览', customer: '客户分析', product: '商品分析', debt: '欠款管理', payment: '收款统计' } as const;

export type ReportTab = keyof typeof reportTitles;

export interface ReportPrintout {
  tab: ReportTab;
  report: WholesaleReport;
  /** How the period is called. */
  range: string;
}

const money = (cents: number): string => `¥${Money.display(cents)}`;
/** Whole where it can be. */
export const quantityText = (quantity: number, unit: string): string => `${Number.isInteger(quantity) ? quantity : quantity.toFixed(2)}${unit || '个'}`;

const paymentNames: Readonly<Record<TradePayment, string>> = { cash: '现金', scan: '扫码', credit: '挂账', balance: '余额' };
const ways = Object.keys(paymentNames) as TradePayment[];

export const paidInAll = ({ paid }: WholesaleReport): number => ways.reduce((sum, way) => sum + paid[way], 0);
/** In percent; nothing of nothing is nothing. */
export const shareOf = (part: number, all: number): string => (all > 0 ? (part / all) * 100 : 0).toFixed(1);

type Rows = readonly (readonly (string | number)[])[];

const figures = (report: WholesaleReport): Rows => [
  ['销售额', money(report.sales)],
  ['订单数', `${report.orders} 单`],
  ['客单价', money(report.orders ? report.sales / report.orders : 0)],
  ['毛利润', money(report.profit)],
  ['总欠款', money(report.debt)],
];
const payments = ({ paid }: WholesaleReport): Rows => ways.map((way) => [paymentNames[way], money(paid[way])]);
const shares = (report: WholesaleReport): Rows => ways.map((way) => [paymentNames[way], money(report.paid[way]), `${shareOf(report.paid[way], paidInAll(report))}%`]);
const customers = ({ bestCustomers }: WholesaleReport): Rows => bestCustomers.map(({ name, phone, orders, amount }, index) => [index + 1, name ?? '散客', phone, orders, money(amount)]);
const goods = ({ bestGoods }: WholesaleReport): Rows => bestGoods.map(({ name, quantity, unit, sales }, index) => [index + 1, name, quantityText(quantity, unit), money(sales)]);
const debtors = (report: WholesaleReport): Rows => report.debtors.map(({ name, phone, debt }) => [name, phone || '-', money(debt)]);

const dayText = (day: Date): string => `${day.getMonth() + 1}/${day.getDate()}`;
const daysText = ({ from, until }: WholesaleReport['period']): string => `${dayText(from)} - ${dayText(dayjs(until).subtract(1, 'day').toDate())}`;

const sheets: Readonly<Record<ReportTab, (printout: ReportPrintout) => Rows>> = {
  overview: ({ report, range }) => [['日期范围', `${range} (${daysText(report.period)})`], [], ['核心指标'], ...figures(report), [], ['收款方式'], ...payments(report)],
  customer: ({ report, range }) => [['日期范围', range], [], ['排名', '客户名称', '电话', '订单数', '销售额'], ...customers(report)],
  product: ({ report, range }) => [['日期范围', range], [], ['排名', '商品名称', '销量', '销售额'], ...goods(report)],
  debt: ({ report }) => [['总欠款', money(report.debt)], [], ['客户名称', '电话', '欠款金额'], ...debtors(report)],
  payment: ({ report, range }) => [['日期范围', range], [], ['收款总额', money(paidInAll(report))], [], ['支付方式', '金额', '占比'], ...shares(report)],
};

/** A spreadsheet would run what begins so as a formula. */
const asText = (cell: string): string => (/^[=+\-@\t\r]./.test(cell) ? `'${cell}` : cell);
const csvCell = (cell: string | number): string => {
  const text = asText(String(cell));
  return /[,"\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** With the mark that tells spreadsheets its letters. */
export function reportCsv(printout: ReportPrintout): string {
  const rows: Rows = [[`批发报表 - ${reportTitles[printout.tab]}`], ...sheets[printout.tab](printout)];
  return `\uFEFF${rows.map((row) => row.map(csvCell).join(',')).join('\n')}`;
}

export const csvName = ({ tab, report }: ReportPrintout): string => `${reportTitles[tab]}_${localDateText(report.period.from).replaceAll('-', '')}.csv`;

const signs: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const escaped = (text: string | number): string => String(text).replace(/[&<>"']/g, (sign) => signs[sign]!);

const row = (cells: Rows[number], tag: 'td' | 'th' = 'td'): string => `<tr>${cells.map((cell) => `<${tag}>${escaped(cell)}</${tag}>`).join('')}</tr>`;
const table = (rows: Rows, head?: readonly string[]): string[] => ['<table>', ...(head ? [`  ${row(head, 'th')}`] : []), ...rows.map((cells) => `  ${row(cells)}`), '</table>'];
const lines = (...parts: readonly string[]): string => parts.map((part) => `          ${part}`).join('\n');
const inOneLine = (...parts: readonly string[]): string => parts.map((part) => part.trim()).join('');

const sections: Readonly<Record<ReportTab, (report: WholesaleReport) => string>> = {
  overview: (report) => lines('<h2>核心指标</h2>', ...table(figures(report)), '<h2>收款方式</h2>', ...table(payments(report))),
  customer: (report) => inOneLine('<h2>客户销售排行</h2>', ...table(customers(report).map(([rank, name, , ...rest]) => [rank!, name!, ...rest]), ['排名', '客户', '订单数', '销售额'])),
  product: (report) => inOneLine('<h2>商品销售排行</h2>', ...table(goods(report), ['排名', '商品', '销量', '销售额'])),
  debt: (report) => inOneLine('<h2>欠款客户列表</h2>', `<p>总欠款: ${money(report.debt)}</p>`, ...table(debtors(report), ['客户', '电话', '欠款'])),
  payment: (report) =>
    lines('<h2>收款统计</h2>', `<p style="font-size:24px;font-weight:bold;">收款总额: ${money(paidInAll(report))}</p>`, ...table(shares(report), ['支付方式', '金额', '占比'])),
};

const printTime = (): string => localTimeText().slice(0, 19).replace('T', ' ');

/** For A4 and dot-matrix printers, from any browser. */
export const reportHtml = ({ tab, report, range }: ReportPrintout): string => `<!DOCTYPE html>
<html>
<head>
  <meta charset="UTF-8">
  <title>批发报表 - ${reportTitles[tab]}</title>
  <style>
    body { font-family: 'Microsoft YaHei', sans-serif; padding: 20px; }
    h1 { text-align: center; border-bottom: 2px solid #333; padding-bottom: 10px; }
    h2 { color: #333; margin-top: 20px; }
    table { width: 100%; border-collapse: collapse; margin: 10px 0; }
    th, td { border: 1px solid #ddd; padding: 8px; text-align: left; }
    th { background-color: #f5f5f5; }
    .header { display: flex; justify-content: space-between; margin-bottom: 20px; }
    @media print { body { padding: 0; } }
  </style>
</head>
<body>
  <h1>批发报表 - ${reportTitles[tab]}</h1>
  <div class="header">
    <span>日期范围: ${range}</span>
    <span>打印时间: ${printTime()}</span>
  </div>
  ${sections[tab](report).trimStart()}
</body>
</html>
`;

export function reportReceipt({ tab, report, range }: ReportPrintout, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer);
  const pairs = (rows: Rows): void => rows.forEach(([label, figure]) => slip.pair(String(label), String(figure)));
  const ranking = (rows: Rows): void => rows.forEach(([rank, name, count, amount]) => slip.row(`${rank} ${name}`, String(count), String(amount)));
  slip.heading('medium', `批发报表 - ${reportTitles[tab]}`).align('left').line(`日期范围: ${range}`).line(`打印时间: ${printTime()}`).rule();
  if (tab === 'overview') pairs([...figures(report), ...payments(report)]);
  if (tab === 'payment') pairs(payments(report));
  if (tab === 'customer') ranking(customers(report).map(([rank, name, , orders, amount]) => [rank!, name!, `${orders}单`, amount!]));
  if (tab === 'product') ranking(goods(report));
  if (tab === 'debt') pairs([['总欠款', money(report.debt)], ...debtors(report).map(([name, , debt]) => [name!, debt!])]);
  return slip.rule().feed(3).bytes;
}
