/*
 * Keeps the layout of each kind of kitchen ticket as JSON in the preferences, under a key made of
 * the kind. The table of usual fields decides which fields exist, their order in a new layout and
 * how they look there. Loading checks the stored text against that table, so callers get known
 * fields and sizes, whatever was stored. Nothing is held in memory: each load reads the
 * preferences again.
 */
import { platform } from '../../platform';

export const tplFontSizes = ['small', 'normal', 'large', 'xlarge'] as const;
export type TplFontSize = (typeof tplFontSizes)[number];

/** Every field that a kitchen ticket can have, in the order of a new one, and what is printed there. */
const usual = {
  shop_name: { enabled: false, font: 'normal' },
  title: { enabled: true, font: 'large' },
  order_no: { enabled: false, font: 'normal' },
  seq_no: { enabled: false, font: 'normal' },
  pickup_no: { enabled: true, font: 'normal' },
  table_no: { enabled: true, font: 'normal' },
  area: { enabled: true, font: 'normal' },
  floor: { enabled: true, font: 'normal' },
  guests: { enabled: true, font: 'normal' },
  time: { enabled: true, font: 'normal' },
  operator: { enabled: false, font: 'normal' },
  divider_top: { enabled: true, font: 'normal' },
  items: { enabled: true, font: 'normal' },
  taste: { enabled: true, font: 'normal' },
  practice: { enabled: true, font: 'normal' },
  takeaway: { enabled: true, font: 'normal' },
  remark: { enabled: true, font: 'normal' },
  divider_bottom: { enabled: true, font: 'normal' },
  qrcode: { enabled: false, font: 'normal' },
} as const satisfies Record<string, { enabled: boolean; font: TplFontSize }>;

export type TicketField = keyof typeof usual;
/**
 * Text keys keep the order in which they are written, so moving a line in the table changes new
 * layouts.
 */
const ticketFields = Object.keys(usual) as TicketField[];

export interface PrintTemplateField {
  readonly key: TicketField;
  readonly enabled: boolean;
  readonly font: TplFontSize;
}

/** How one kind of kitchen ticket is laid out: its fields in the order of the paper. */
export interface PrintTemplate {
  readonly type: string;
  readonly fields: readonly PrintTemplateField[];
}

const keyOf = (type: string): string => `print_tpl_${type}`;
const usualTemplate = (type: string): PrintTemplate => ({ type, fields: ticketFields.map((key) => ({ key, ...usual[key] })) });

/** The layouts of the kitchen tickets, one for each kind. */
export class PrintTemplateService {
  load(type: string): PrintTemplate {
    const stored = platform.preferences.getString(keyOf(type));
    if (!stored) return usualTemplate(type);
    try {
      // The cast checks nothing. JSON that is no list has no flatMap and throws, which leads to
      // the usual layout like any other damage.
      const fields = (JSON.parse(stored) as Record<string, unknown>[]).flatMap(readField);
      const missing = ticketFields.filter((key) => !fields.some((field) => field.key === key));
      // Fields that the stored layout does not name come last and switched off, even those that
      // are usually on. A field added to the table thus does not turn up on tickets laid out
      // before.
      return { type, fields: [...fields, ...missing.map((key) => ({ key, enabled: false, font: 'normal' as const }))] };
    } catch {
      return usualTemplate(type);
    }
  }

  async save({ type, fields }: PrintTemplate): Promise<void> {
    await platform.preferences.setString(keyOf(type), JSON.stringify(fields.map(({ key, enabled, font }) => ({ key, enabled, font }))));
  }

  async reset(type: string): Promise<PrintTemplate> {
    await platform.preferences.remove(keyOf(type));
    return usualTemplate(type);
  }
}

/**
 * An entry that is no object throws and costs the whole layout; one with an unknown key yields an
 * empty list and costs only itself.
 */
function readField(stored: unknown): PrintTemplateField[] {
  if (typeof stored !== 'object' || stored === null) throw new TypeError('not a field');
  const { key, enabled, font } = stored as Record<string, unknown>;
  const known = ticketFields.find((field) => field === key);
  return known ? [{ key: known, enabled: enabled === true, font: tplFontSizes.find((size) => size === font) ?? 'normal' }] : [];
}
