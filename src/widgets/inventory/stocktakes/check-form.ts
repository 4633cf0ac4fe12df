import { type JsonRecord, text } from '../../../models/read-json';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { dayOf } from '../documents/document-head';
import { type DocumentForm, figureText, type FormLine, type FormRule, pickedLine, productLine, soFar, storedLine } from '../documents/document-form';

export interface CheckHead {
  type: string;
  date: string;
  operator: string;
  status: string;
  remark: string;
}

export type CheckForm = DocumentForm<CheckHead, FormLine>;

/** What was counted beyond the books, or less than they say. */
export const difference = ({ quantity, formerQuantity }: FormLine): number => soFar(quantity) - formerQuantity;

/** Everything counts as found until somebody has counted it. */
const counted = (line: FormLine): FormLine => ({ ...line, quantity: figureText(line.formerQuantity) });

export const checkRule: FormRule<CheckHead, FormLine> = {
  type: 'inventory_check',
  head: (record) => ({
    type: text(record?.check_type) || 'full',
    date: dayOf(record?.check_date),
    operator: text(record?.operator_name) ?? '',
    status: text(record?.audit_status) || 'draft',
    remark: text(record?.remark) ?? '',
  }),
  ofStored: storedLine,
  ofProduct: (product, code) => counted({ ...productLine(product, code, product.price), code }),
  ofPicked: (product) => counted(pickedLine(product, product.retailPrice)),
  ofUnknown() {
    ToastUtils.error('商品不存在，盘点只能选择已有商品');
    return null;
  },
  again: '商品已在列表中，请修改实盘数量',
  picking: '选择盘点商品',
  emptyQuantity: null,
  fault: ({ lines }) => (lines.length ? null : '请添加盘点商品'),
  body: ({ id, head, lines }): JsonRecord => ({
    ...(id !== null && { id }),
    check_date: head.date,
    check_type: head.type,
    operator_name: head.operator,
    audit_status: head.status,
    remark: head.remark,
    products: lines.map(({ productId, name, code, barcode, formerQuantity, quantity, price }) => ({
      id: productId,
      product_name: name,
      product_code: code,
      barcode,
      stock_quantity: formerQuantity,
      actual_quantity: soFar(quantity),
      retail_price: soFar(price),
    })),
  }),
};
