/*
 * Builds the ready-made label layouts that a new template can start from. For each kind of label
 * one function fixes the fields, captions and styles, and the preset list hands it the boxes for a
 * given size. The online order layout instead works out its boxes from the width. `preset` then
 * wraps the elements with a translated name, the size and an optional background. Everything is
 * built anew on each call, so no two callers share a layout.
 */
import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import { LabelElementConfig } from './saved-label-template';

export type LabelTemplateType = 'productLabel' | 'shelfTag' | 'onlineOrder' | 'custom';

/** A layout to begin with. */
export interface LabelTemplatePreset {
  readonly id: string;
  readonly name: string;
  readonly type: LabelTemplateType;
  /** In millimetres. */
  readonly width: number;
  readonly height: number;
  /** Lies behind the elements in the editor, and never prints. */
  readonly backgroundImage: string | null;
  readonly elements: readonly LabelElementConfig[];
}

/** Left, top, width and height. */
type Box = readonly [x: number, y: number, width: number, height: number];

/**
 * `more` is spread last, so it can replace any of the values before it.
 */
const text = (id: string, [x, y, width, height]: Box, fontSize: number, more: Partial<LabelElementConfig>): LabelElementConfig =>
  LabelElementConfig.create({ id, type: 'text', x, y, width, height, fontSize, ...more });

/**
 * The id is fixed, so a layout can hold only one of these if its ids are to stay distinct.
 */
const barcode = ([x, y, width, height]: Box): LabelElementConfig => LabelElementConfig.create({ id: 'barcode', type: 'barcode', x, y, width, height, fieldName: 'barcode', label: '条码' });

/**
 * Every box is required, so a new size that forgets one does not compile.
 */
interface ProductLabelBoxes {
  name: Box;
  quantity: Box;
  price: Box;
  unit: Box;
  subtotal: Box;
  code: Box;
}

const productLabel = ({ name, quantity, price, unit, subtotal, code }: ProductLabelBoxes): LabelElementConfig[] => [
  text('name', name, 14, { fieldName: 'productName', label: '商品名称', bold: true }),
  text('quantity', quantity, 10, { fieldName: 'quantity', label: '数量', prefix: '数量:' }),
  text('price', price, 10, { fieldName: 'price', label: '单价', prefix: '单价:¥' }),
  text('unit', unit, 10, { fieldName: 'unit', label: '单位', prefix: '单位:' }),
  text('subtotal', subtotal, 10, { fieldName: 'subtotal', label: '小计', prefix: '小计:¥' }),
  barcode(code),
];

interface ShelfTagLayout {
  storeName: Box;
  storeNameSize: number;
  name: Box;
  unit: Box;
  code: Box;
  price: Box;
  priceSize: number;
}

/**
 * Only the shop name and the price change their font size with the label; name and unit stay at 11
 * and 8. The boxes must leave room for each other: on 50×30 the code runs from 2 to 30 mm and the
 * price from 32 to 48.
 */
const shelfTag = ({ storeName, storeNameSize, name, unit, code, price, priceSize }: ShelfTagLayout): LabelElementConfig[] => [
  text('storeName', storeName, storeNameSize, { fieldName: 'storeName', label: '店铺名称' }),
  text('name', name, 11, { fieldName: 'productName', label: '商品名称', bold: true }),
  text('unit', unit, 8, { fieldName: 'unit', label: '单位' }),
  barcode(code),
  text('price', price, priceSize, { fieldName: 'price', label: '零售价', bold: true, prefix: '¥' }),
];

/** Five lines, one below the other. */
function onlineOrder(width: number): LabelElementConfig[] {
  // From 60 mm on, the rows are 5.5 mm high and start at 2, so the fifth ends at 2 + 5 × 5.5 =
  // 29.5 of 40 mm. Below that they are 4 mm high and start at 1, ending at 21 of 30.
  const isWide = width >= 60;
  const [top, high] = isWide ? [2, 5.5] : [1, 4];
  // `place` counts from 0, and the pair holds the font size for the narrow label first, then the
  // wide one. Taking 4 off the width leaves 2 mm free on either side: 36 mm of text on a 40 mm
  // label.
  const row = (place: number, id: string, [narrow, wide]: readonly [number, number], more: Partial<LabelElementConfig>): LabelElementConfig =>
    text(id, [2, top + place * high, width - 4, high], isWide ? wide : narrow, more);
  return [
    row(0, 'order_type', [7, 9], { label: '订单类型', bold: true, staticText: '【商城订单】' }),
    row(1, 'name', [8, 10], { fieldName: 'productName', label: '商品名称', bold: true }),
    row(2, 'pickup_code', [8, 10], { fieldName: 'pickupCode', label: '取货码', bold: true, prefix: '取货码:' }),
    row(3, 'print_index', [7, 8], { fieldName: 'printIndex', label: '打印序号', suffix: ' ¥{{price}}/{{unit}}' }),
    row(4, 'order_no', [6, 7], { fieldName: 'orderNo', label: '订单号' }),
  ];
}

const red = 'assets/label_templates/shelf_red.png';
const green = 'assets/label_templates/shelf_green.png';

/**
 * The custom preset shows no size in its name; the others end in theirs, such as "40×30". Two
 * presets can therefore share a name key and still be told apart.
 */
function preset(id: string, nameKey: TextKey, type: LabelTemplateType, [width, height]: readonly [number, number], elements: LabelElementConfig[], backgroundImage: string | null = null): LabelTemplatePreset {
  // The mark keeps its order behind a name that runs from right to left.
  const size = type === 'custom' ? '' : ` \u200e${width}×${height}`;
  // The name is translated here and kept as a plain string, so a list fetched before a change of
  // language keeps its old names until `getAllPresets` is called again.
  return { id, name: S(nameKey) + size, type, width, height, backgroundImage, elements };
}

export const LabelTemplatePreset = {
  /** With their names in the language of the till. */
  getAllPresets: (): LabelTemplatePreset[] => [
    preset('product_40x30', 'label_editor.preset_product_label', 'productLabel', [40, 30], productLabel({
      name: [1.4, 0.1, 36, 8], quantity: [1.5, 6.1, 18, 5], price: [19.9, 6.1, 18, 5], unit: [1.8, 10.5, 18, 5], subtotal: [19.8, 10.4, 18, 5], code: [1.4, 16.9, 35, 8.8],
    })),
    preset('product_60x40', 'label_editor.preset_product_label', 'productLabel', [60, 40], productLabel({
      name: [2, 2, 56, 8], quantity: [2, 10, 28, 5], price: [30, 10, 28, 5], unit: [2, 15, 28, 5], subtotal: [30, 15, 28, 5], code: [2, 20, 56, 8],
    })),
    preset('shelf_50x30', 'label_editor.preset_shelf_tag', 'shelfTag', [50, 30], shelfTag({
      storeName: [2, 0.5, 46, 4], storeNameSize: 7, name: [2, 4.5, 46, 6], unit: [2, 11, 15, 4], code: [2, 15, 28, 13], price: [32, 11, 16, 17], priceSize: 18,
    }), red),
    preset('shelf_75x38', 'label_editor.preset_shelf_tag', 'shelfTag', [75, 38], shelfTag({
      storeName: [2, 2, 46.5, 5], storeNameSize: 8, name: [2, 8, 46.5, 6], unit: [2, 16, 12, 5], code: [2, 22, 30, 8], price: [48.75, 14, 22.5, 14], priceSize: 20,
    }), red),
    preset('shelf_95x38', 'label_editor.preset_shelf_tag', 'shelfTag', [95, 38], shelfTag({
      storeName: [2, 1, 64, 4], storeNameSize: 8, name: [2, 6, 64, 6], unit: [2, 13, 12, 5], code: [2, 28, 38, 8], price: [42, 13, 35, 14], priceSize: 18,
    }), green),
    preset('online_order_40x30', 'label_editor.preset_online_order', 'onlineOrder', [40, 30], onlineOrder(40)),
    preset('online_order_60x40', 'label_editor.preset_online_order', 'onlineOrder', [60, 40], onlineOrder(60)),
    preset('custom', 'label_editor.preset_custom', 'custom', [50, 30], []),
  ],
};
