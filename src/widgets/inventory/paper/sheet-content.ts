/*
 * Turns a document's raw record into the finished texts that Sheet draws. contentOf picks a
 * builder by document type; the builder reads the record through linesOf and facts, formats names,
 * figures and amounts, and gives back facts, columns, rows and a total. Status words come from
 * statusText, which stocktakes and trade documents share. layoutOnPaper stands apart from that
 * path: it adapts a template's layout to the document type and touches no content.
 */
import { filledText, type JsonRecord } from '../../../models/read-json';
import { documentKinds, type DocumentKind, type DocumentLine, type DocumentType, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import type { PaperLayout } from '../../../services/inventory/print-templates';
import { Money } from '../../../utils/money';
import { figureText } from '../documents/form-line';

/**
 * A meaning rather than a CSS colour: Sheet passes it on as the data-color attribute.
 */
export type SheetColor = 'gain' | 'loss' | 'total';

/**
 * Sheet uses the label as a React key, so labels must differ within one document.
 */
export interface SheetFact {
  label: string;
  text: string;
  /** On the second line, where they stand side by side. */
  isBelow?: boolean;
}

/**
 * The title serves as React key in the table, so two columns of one table cannot share it.
 */
export interface SheetColumn {
  title: string;
  /** Of the table's width. */
  share: number;
  isFigure?: boolean;
  /**
   * Left out when the template hides units; the other columns then share the width.
   */
  isUnit?: boolean;
}

/**
 * The colour may be undefined, as for a stocktake line with no difference.
 */
export type SheetCell = string | { text: string; color: SheetColor | undefined };

/** What stands on a document's paper; how it looks is its template's affair. */
export interface SheetContent {
  /** The heading where the template has none. */
  name: string;
  /** Named above and below the document where the template says so. */
  shop?: { name: string; phone: string; address: string; city: string };
  facts: readonly SheetFact[];
  columns: readonly SheetColumn[];
  /**
   * A cell belongs to the column at the same index, so a column added or moved must be matched in
   * the rows.
   */
  rows: readonly (readonly SheetCell[])[];
  total: { label: string; text: string; color: SheetColor };
}

const shown = (value: unknown): string => filledText(value) ?? '-';

const yuan = (amount: number): string => `¥${Money.format(amount)}`;
/**
 * The sign is set before the currency mark, and the amount is formatted without it: -15 becomes
 * "-¥15.00". Zero counts as positive and gives "+¥0.00".
 */
const signed = (amount: number): string => `${amount < 0 ? '-' : '+'}¥${Money.format(Math.abs(amount))}`;

/** Each amount in whole cents, so that the sum is what a person gets who adds up the paper. */
const sumOf = (lines: readonly DocumentLine[]): number => lines.reduce((cents, { amount }) => cents + Money.yuanToCents(amount), 0) / 100;

type Content = Omit<SheetContent, 'name'>;

/**
 * The total is added up from the lines, not read from the record. A record without lines therefore
 * ends in "+¥0.00", coloured as a gain.
 */
function checkContent(kind: DocumentKind, record: JsonRecord): Content {
  const lines = linesOf(kind, record);
  const total = sumOf(lines);
  const { number, date } = facts(kind, record);
  return {
    facts: [
      { label: '盘点单号', text: number || '-' },
      { label: '盘点日期', text: date || '-' },
      { label: '盘点类型', text: record.check_type === 'full' ? '全盘' : '单品盘点' },
      { label: '操作员', text: shown(record.operator_name), isBelow: true },
      { label: '状态', text: statusText(kind, record), isBelow: true },
    ],
    columns: [
      { title: '商品名称', share: 2 },
      { title: '账面库存', share: 1, isFigure: true },
      { title: '实盘数量', share: 1, isFigure: true },
      { title: '盈亏数量', share: 1, isFigure: true },
      { title: '盈亏金额', share: 1, isFigure: true },
    ],
    rows: lines.map(({ name, formerQuantity, quantity, amount }) => {
      // Counted less booked: 10 booked and 7.5 counted give -2.5, a loss; 1 booked and 4 counted
      // give +3, a gain.
      const difference = quantity - formerQuantity;
      // This colour also goes to the amount cell, so that cell follows the quantity and not the
      // sign of its own amount.
      const color = difference > 0 ? 'gain' : difference < 0 ? 'loss' : undefined;
      // A negative figure brings its own minus, so just the plus has to be added here.
      return [name || '-', figureText(formerQuantity), figureText(quantity), { text: `${difference < 0 ? '' : '+'}${figureText(difference)}`, color }, { text: signed(amount), color }];
    }),
    total: { label: '盈亏金额', text: signed(total), color: total < 0 ? 'loss' : 'gain' },
  };
}

/**
 * The total is the sum of the lines' amounts, as for a stocktake. The reason falls back to
 * record.reason where loss_reason is null or absent, and to a dash where neither holds text.
 */
function lossContent(kind: DocumentKind, record: JsonRecord): Content {
  const lines = linesOf(kind, record);
  const { number, date } = facts(kind, record);
  return {
    facts: [
      { label: '报损单号', text: number || '-' },
      { label: '报损日期', text: date || '-' },
      { label: '操作员', text: shown(record.operator_name) },
      { label: '报损原因', text: shown(record.loss_reason ?? record.reason), isBelow: true },
    ],
    columns: [
      { title: '商品名称', share: 3 },
      { title: '报损数量', share: 1, isFigure: true },
      { title: '单价', share: 1, isFigure: true },
      { title: '报损金额', share: 1, isFigure: true },
    ],
    rows: lines.map(({ name, quantity, price, amount }) => [name || '-', figureText(quantity), yuan(price), { text: yuan(amount), color: 'loss' }]),
    total: { label: '报损金额', text: yuan(sumOf(lines)), color: 'loss' },
  };
}

/**
 * Shared with the sample, so both papers have the same headings. tradeContent builds its cells in
 * this order.
 */
export const tradeColumns: readonly SheetColumn[] = [
  { title: '商品名称', share: 3 },
  { title: '单位', share: 1, isUnit: true },
  { title: '数量', share: 1, isFigure: true },
  { title: '单价', share: 1, isFigure: true },
  { title: '小计', share: 1, isFigure: true },
];

/** What is bought, sold or given back. */
function tradeContent(kind: DocumentKind, record: JsonRecord): Content {
  // Here the total comes from the record through facts, not from the lines, so the filter below
  // does not change it.
  const { number, date, party, total } = facts(kind, record);
  // Of an order's lines, those that nobody gave back stand there with nothing.
  const lines = linesOf(kind, record).filter(({ quantity }) => kind.type !== 'wholesale_return' || quantity > 0);
  return {
    facts: [
      { label: '单据号', text: number || '-' },
      { label: '日期', text: date || '-' },
      { label: kind.type.startsWith('purchase') ? '供应商' : '客户名称', text: party || '-', isBelow: true },
      { label: '状态', text: statusText(kind, record) },
    ],
    columns: tradeColumns,
    rows: lines.map(({ name, unit, quantity, price, amount }) => [name || '-', unit, figureText(quantity), yuan(price), yuan(amount)]),
    total: { label: '合计金额', text: yuan(total), color: 'total' },
  };
}

/** What the paper calls a status; the first word is for all others. */
const checkWords = ['进行中', { approved: '已完成', cancelled: '已取消' }] as const;
/**
 * Serves purchases and wholesale returns; a loss document shows no status.
 */
const auditWords = ['待审核', { approved: '已审核', rejected: '已拒绝', cancelled: '已取消' }] as const;
const orderWords = ['待付款', { approved: '已审核', paid: '已付款', partial: '部分付款' }] as const;

/**
 * statusOf is asked first. Where it answers "other", the record's own word from said is looked up
 * instead: for a wholesale order, "partial" then becomes 部分付款.
 */
function statusText(kind: DocumentKind, record: JsonRecord): string {
  const status = statusOf(kind, record);
  const [otherwise, words] = kind.type === 'inventory_check' ? checkWords : kind.type === 'wholesale_order' ? orderWords : auditWords;
  // The word lists have different keys, so they are widened to a plain string lookup; what is not
  // found there gives the first word.
  return (words as Readonly<Record<string, string>>)[status === 'other' ? said(kind, record) : status] ?? otherwise;
}

/**
 * contentOf looks up its builder here by type, so a new document type needs an entry.
 */
const contents = { inventory_check: checkContent, inventory_loss: lossContent, purchase_inbound: tradeContent, purchase_return: tradeContent, wholesale_order: tradeContent, wholesale_return: tradeContent };

/**
 * Sets no shop. Sheet leaves out its shop blocks unless the caller adds one.
 */
export const contentOf = (type: DocumentType, record: JsonRecord): SheetContent => ({ name: documentKinds[type].name, ...contents[type](documentKinds[type], record) });

/** Stocktakes and losses stay in the shop: nobody signs them, and they take no words of the shop's own. */
export function layoutOnPaper<Layout extends PaperLayout>(type: DocumentType, layout: Layout): Layout {
  // The table fills the paper whatever width the template names. Copies are made here and below,
  // so the layout passed in stays as it was.
  const table = { ...layout.table, width: 100 };
  if (type !== 'inventory_check' && type !== 'inventory_loss') return { ...layout, table };
  const { header, footer } = layout;
  return {
    ...layout,
    table,
    header: { ...header, customText: '' },
    footer: { ...footer, align: 'right', showShipper: false, showReceiver: false, customText1: '', customText2: '', customText3: '' },
  };
}
