import { S } from '../../../l10n/localization-service';
import { currentId, database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import { type JsonRecord, text } from '../../../models/read-json';
import { ServerStock } from '../../../services/inventory/server-stock';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { toThousandths } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { dayOf } from '../documents/document-head';
import type { DocumentForm, FormRule } from '../documents/document-form';
import { counted, figureText, type FormLine, pickedLine, productLine, soFar, storedLine } from '../documents/form-line';

export interface CheckHead {
  type: string;
  date: string;
  operator: string;
  status: string;
  remark: string;
}

export type CheckForm = DocumentForm<CheckHead, FormLine>;

/** What was counted beyond the books, or less than they say. */
export const difference = (line: FormLine): number => toThousandths(counted(line) - line.formerQuantity);

/** Everything counts as found until somebody has counted it. The name is that of the product in whose stock it lies: all of that is counted. */
const asFound = (line: FormLine): FormLine => ({
  ...line,
  name: shared(ProductCatalogue).findById(line.productId ?? 0)?.name ?? line.name,
  formerQuantity: toThousandths(line.formerQuantity),
  quantity: figureText(line.formerQuantity),
});

/**
 * What other tills have sold by now is fetched while the first goods are counted, and corrects what the books say of those
 * that were scanned or counted here.
 */
export async function fetchBooks(form: CheckForm): Promise<void> {
  if (!(await shared(ServerStock).fetch())) return;
  const ids = form.lines.flatMap(({ productId }) => currentId('products', productId) ?? []);
  const products = await database().query<{ id: number; stock: number }>(`SELECT id, COALESCE(current_stock, 0) AS stock FROM products WHERE id IN (${places(ids)})`, ids);
  const stocks = new Map(products.map(({ id, stock }) => [id, stock]));
  for (const { key, productId, writtenBy, formerQuantity } of form.lines) {
    if (!writtenBy) continue;
    const stock = toThousandths(stocks.get(currentId('products', productId)!) ?? formerQuantity);
    form.setLine(key, { formerQuantity: stock, ...(writtenBy === 'scan' && { quantity: figureText(stock) }) });
  }
}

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
  ofProduct(product, code) {
    const line = productLine(product, code, product.price);
    return asFound({ ...line, code: line.barcode });
  },
  ofPicked: (product) => asFound(pickedLine(product, product.retailPrice)),
  ofUnknown() {
    ToastUtils.error(S('documents.check.stranger'));
    return null;
  },
  get again() {
    return S('documents.check.again');
  },
  get picking() {
    return S('documents.check.pick');
  },
  ignoresLabels: true,
  // What somebody counts stands beside what the books say at that moment: what is sold before or afterwards is not missing.
  typed: ({ productId, formerQuantity }) => ({ formerQuantity: toThousandths(shared(ProductCatalogue).findById(productId ?? 0)?.stock ?? formerQuantity) }),
  emptyQuantity: null,
  fault: ({ lines }) => (lines.length ? null : S('documents.check.missing')),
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
