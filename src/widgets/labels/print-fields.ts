/*
 * Lists the fields that a label can show and words them in the language of the till. Names are
 * what is looked up; the texts come from S each time they are asked for. captionOf words the
 * caption for a field that is being added. captionInOwnWords later recognises a stored caption
 * through the table of known ones, and words it anew for the screen.
 */
import { AppLanguage, LocalizationService, S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { SavedLabelTemplate } from '../../models/saved-label-template';
import { shared } from '../../utils/registry';

/**
 * One entry serves the lists on screen, the field's title and its caption, so the name has to
 * match the fieldName that elements carry.
 */
interface PrintField {
  /** What the data of a label calls it. */
  name: string;
  /**
   * A key and not the text, since the list is made once while the language can change.
   */
  label: TextKey;
  /** Wanted on most labels. */
  isCommon?: boolean;
  /** Stands before it on a label with room for it, and ends so. */
  caption?: readonly [TextKey, ':' | ':¥'];
}

/** What a label can show, in the order in which it is offered. */
export const printFields: readonly PrintField[] = [
  { name: 'productName', label: 'label_editor.field_product_name', isCommon: true },
  { name: 'storeName', label: 'label_editor.field_store_name', caption: ['label_editor.prefix_store', ':'] },
  { name: 'price', label: 'label_editor.field_price', isCommon: true, caption: ['label_editor.prefix_price', ':¥'] },
  { name: 'memberPrice', label: 'label_editor.field_member_price', caption: ['label_editor.prefix_member_price', ':¥'] },
  { name: 'wholesalePrice', label: 'label_editor.field_wholesale_price', caption: ['label_editor.prefix_wholesale_price', ':¥'] },
  { name: 'unit', label: 'label_editor.field_unit', isCommon: true, caption: ['label_editor.prefix_unit', ':'] },
  { name: 'barcode', label: 'label_editor.field_barcode', isCommon: true },
  { name: 'spec', label: 'label_editor.field_spec', caption: ['label_editor.prefix_spec', ':'] },
  { name: 'grade', label: 'label_editor.field_grade', caption: ['label_editor.prefix_grade', ':'] },
  { name: 'origin', label: 'label_editor.field_origin', caption: ['label_editor.prefix_origin', ':'] },
  { name: 'quantity', label: 'label_editor.field_quantity', isCommon: true, caption: ['label_editor.prefix_quantity', ':'] },
  { name: 'subtotal', label: 'label_editor.field_subtotal', isCommon: true, caption: ['label_editor.prefix_subtotal', ':¥'] },
  { name: 'memberSubtotal', label: 'label_editor.field_member_subtotal', caption: ['label_editor.prefix_member_subtotal', ':¥'] },
  { name: 'shelfLife', label: 'label_editor.field_shelf_life', caption: ['label_editor.prefix_shelf_life', ':'] },
  { name: 'productionDate', label: 'label_editor.field_production_date', caption: ['label_editor.prefix_production_date', ':'] },
  { name: 'printDate', label: 'label_editor.field_print_date', caption: ['label_editor.prefix_print_date', ':'] },
  { name: 'printTime', label: 'label_editor.field_print_time', caption: ['label_editor.prefix_print_time', ':'] },
  { name: 'orderNo', label: 'label_editor.field_order_no' },
  { name: 'memberName', label: 'label_editor.field_member_name' },
  { name: 'memberPhone', label: 'label_editor.field_member_phone' },
  { name: 'orderTime', label: 'label_editor.field_order_time' },
  { name: 'orderSource', label: 'label_editor.field_order_source' },
  { name: 'deliveryType', label: 'label_editor.field_delivery_type' },
  { name: 'printIndex', label: 'label_editor.field_print_index' },
  { name: 'contactName', label: 'label_editor.field_contact_name' },
  { name: 'contactPhone', label: 'label_editor.field_contact_phone' },
  { name: 'contactAddress', label: 'label_editor.field_contact_address' },
  { name: 'receiverInfo', label: 'label_editor.field_receiver_info' },
  { name: 'pickupCode', label: 'label_editor.field_pickup_code', isCommon: true },
];

/** What a field is called on screen; its own name where nobody has named it. */
export function fieldLabel(name: string): string {
  const field = printFields.find((field) => field.name === name);
  // 'price' gives '单价' on a Chinese till and 'Price' on an English one.
  return field ? S(field.label) : name;
}

/**
 * Width before height, in millimetres, joined by the sign × and not the letter x; captionOf builds
 * the same text to look it up. 40×30 matches, 30×40 and 62.5×30 don't.
 */
const sizesWithCaptions = new Set(['40×30', '60×40']);

/** What stands before a field that is added to a label: only some sizes have room for it. */
export function captionOf(name: string, { width, height }: SavedLabelTemplate): string | null {
  // Undefined in three cases: the size has no room, the name isn't in the list, or the field has
  // no caption, as with productName.
  const caption = sizesWithCaptions.has(`${width}×${height}`) ? printFields.find((field) => field.name === name)?.caption : undefined;
  // Worded in the language of the moment, which is why captionInOwnWords is needed once the till
  // speaks another.
  return caption ? S(caption[0]) + caption[1] : null;
}

/**
 * From the caption as stored, with its colon and any ¥, to the name of its field. Several captions
 * may lead to one field: '单价:¥' and '售价:¥' both mean price.
 */
type Captions = Readonly<Record<string, string>>;

/** Captions of the built-in templates, and those that the editor adds. */
const known: readonly { language: AppLanguage; captions: Captions }[] = [
  {
    language: AppLanguage.zh,
    captions: {
      '数量:': 'quantity', '单价:¥': 'price', '售价:¥': 'price', '小计:¥': 'subtotal', '单位:': 'unit', '分类:': 'category', '品牌:': 'brand', '规格:': 'spec', '产地:': 'origin',
      '供应商:': 'supplier', '库存:': 'stock', '折扣:': 'discount', '会员价:¥': 'memberPrice', '保质期:': 'shelfLife', '群友小计:¥': 'memberSubtotal', '群友价:¥': 'memberSubtotal',
      '群友价小计:¥': 'memberSubtotal', '会员价小计:¥': 'memberSubtotal', '生产日期:': 'productionDate', '打印日期:': 'printDate', '打印时间:': 'printTime', '店铺:': 'storeName',
      '批发价:¥': 'wholesalePrice', '等级:': 'grade', '顾客:': 'memberName',
    },
  },
  {
    language: AppLanguage.en,
    captions: {
      'Qty:': 'quantity', 'Price:¥': 'price', 'Subtotal:¥': 'subtotal', 'Unit:': 'unit', 'Category:': 'category', 'Brand:': 'brand', 'Spec:': 'spec', 'Origin:': 'origin', 'Supplier:': 'supplier',
      'Stock:': 'stock', 'Discount:': 'discount', 'Member Price:¥': 'memberPrice', 'Shelf Life:': 'shelfLife', 'Group Price:¥': 'memberSubtotal', 'Group Subtotal:¥': 'memberSubtotal',
      'Member Subtotal:¥': 'memberSubtotal', 'Production Date:': 'productionDate', 'Print Date:': 'printDate', 'Print Time:': 'printTime', 'Store:': 'storeName', 'Wholesale:¥': 'wholesalePrice',
      'Grade:': 'grade', 'Member:': 'memberName',
    },
  },
];

/** A caption that was stored in another language, in that of the till. In its own language it stands as it prints. */
export function captionInOwnWords(prefix: string): string {
  // Object.hasOwn keeps a typed prefix such as 'constructor' from matching what objects inherit.
  // Without a match the empty object leaves both names undefined.
  const { language, captions } = known.find(({ captions }) => Object.hasOwn(captions, prefix)) ?? {};
  // Returning early in the same language matters: '售价:¥' would otherwise turn into '单价:¥', as both
  // lead to price. Captions that the shop made up pass through here too.
  if (!captions || language === shared(LocalizationService).currentLanguage) return prefix;
  // On a Chinese till 'Price:¥' gives '单价' and ':¥', and 'Qty:' gives '数量' and ':'.
  return fieldLabel(captions[prefix]!) + (prefix.endsWith(':¥') ? ':¥' : ':');
}
