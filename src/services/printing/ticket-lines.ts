import { type PrintTemplateField, type TicketField, type TplFontSize, tplFontSizes } from './print-template-service';
import { gbkByteLength } from './slip-text';

/** What a kitchen is told on paper, by the title that its tickets bear. */
export const ticketKinds = { order: '下单单', add: '加菜单', refund: '退菜单', transfer: '转菜单', merge: '并台单', split: '拆台单', make: '制作单', urge: '催菜单', pre: '预结单' } as const;
export type TicketKind = keyof typeof ticketKinds;

const titles: ReadonlySet<TicketField> = new Set(['title', 'shop_name']);
const rules: ReadonlySet<TicketField> = new Set(['divider_top', 'divider_bottom']);

/** Short facts about the order. Wide paper has room for two on a line. */
const facts: Readonly<Partial<Record<TicketField, string>>> = {
  order_no: '单号：20260703100301',
  seq_no: '序号：0001',
  pickup_no: '取餐号：001',
  table_no: '桌号：A05',
  area: '区域：大厅',
  floor: '楼层：1楼',
  guests: '人数：3',
  time: '时间：01-02 12:30',
  operator: '员工：张三',
};

export interface TicketLine {
  /** The field that begins it, and which of its lines. */
  id: string;
  text: string;
  font: TplFontSize;
  isBold?: boolean;
  isCentered?: boolean;
  isRule?: boolean;
}

export const isWidePaper = (paperWidth: number): boolean => paperWidth >= 76;

/** A ticket with made-up dishes, as it is laid out on paper of this width. */
export function sampleTicket(fields: readonly PrintTemplateField[], kind: TicketKind, paperWidth: number): TicketLine[] {
  const columns = isWidePaper(paperWidth) ? 48 : 32;
  const lines: TicketLine[] = [];
  let waiting: TicketLine | null = null;
  for (const { key, font } of fields.filter(({ enabled }) => enabled)) {
    const fact = facts[key];
    if (!fact) {
      waiting = null;
      lines.push(...sampleOf(key, kind, columns).map((text) => ({ id: `${key} ${text}`, text, font, isBold: font === 'xlarge', isCentered: titles.has(key), isRule: rules.has(key) })));
    } else if (waiting) {
      waiting.text += ' '.repeat(Math.max(0, columns / 2 - gbkByteLength(waiting.text))) + fact;
      waiting.font = larger(waiting.font, font);
      waiting = null;
    } else {
      const line = { id: key, text: fact, font };
      lines.push(line);
      waiting = isWidePaper(paperWidth) ? line : null;
    }
  }
  return lines;
}

const larger = (one: TplFontSize, other: TplFontSize): TplFontSize => (tplFontSizes.indexOf(other) > tplFontSizes.indexOf(one) ? other : one);

function sampleOf(key: TicketField, kind: TicketKind, columns: number): string[] {
  if (rules.has(key)) return ['-'.repeat(columns)];
  if (key === 'title') return [ticketKinds[kind]];
  if (key === 'items') return kind === 'refund' ? ['口水鸡  x1'] : kind === 'urge' ? ['【催】宫保鸡丁 x1'] : ['宫保鸡丁 x1', '水煮肉片 x1'];
  return [others[key] ?? ''];
}

const others: Readonly<Partial<Record<TicketField, string>>> = {
  shop_name: 'tamsu餐饮',
  taste: '口味：微辣',
  practice: '做法：多放辣',
  takeaway: '【打包】',
  remark: '备注：不要香菜',
  qrcode: '[ 二维码 ]',
};
