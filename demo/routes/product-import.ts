/*
 * Brings products into a shop from a table. One route gives out an example table, one splits an
 * uploaded text into headers and rows, and one stores rows with the column mapping that the caller
 * sends along. Rows are taken one after another, and a bad row is reported without stopping the
 * rest.
 */
import type { Shop } from '../backend';
import type { Routes } from '../call';
import type { Fields, ShopRecords } from '../records';
import { present } from './resource';

const api = '/backend/merchant-backend/api/products.php';

/**
 * The first row holds the headings. The weighed example has no barcode but a PLU, and its stock
 * may be a fraction.
 */
const template = [
  ['商品条码', '*商品名称', '单位', '分类', '*售价(元)', '进价(元)', '是否称重商品', 'PLU码', '供应商', '库存'],
  ['6901234567892', '矿泉水550ml', '瓶', '饮料', '2', '1.2', '', '', '', '24'],
  ['', '散装苹果', '斤', '新鲜水果', '5.98', '3.5', '称重商品', '2001', '', '30.5'],
];

export const importRoutes: Routes = {
  // It does not heed the number of a request: what is sent twice is there twice.
  [`POST ${api} import`]: { answer: ({ shop, body }) => importRows(shop, body) },
  [`POST ${api} template-download`]: { answer: () => ({ success: true, data: { data: template } }) },
  // What old programs call .xls is often text with tabs; it reads that, and no true workbook.
  'POST /backend/merchant-backend/api/excel_parse.php': {
    answer({ files: [file] }) {
      const text = file?.content.toString() ?? '';
      // A missing file counts as empty text. NUL characters and U+FFFD, the mark of bytes that
      // could not be decoded, give away a binary file.
      if (!text || text.includes('\0') || text.includes('\uFFFD')) return { code: 500, message: '无法识别的文件' };
      const [headers = [], ...rows] = text.trim().split(/\r?\n/).map((line) => line.split('\t'));
      return { code: 200, data: { headers, rows, header_mapping: [] } };
    },
  },
};

function importRows(shop: Shop, { rows, header_mapping }: Fields): Fields {
  // The mapping goes from column number to field name: {"0": "barcode", "1": "product_name"} reads
  // the first cell as the barcode.
  const columns = Object.entries(header_mapping as Record<string, string>);
  const errors: Fields[] = [];
  const created = { categories: 0, suppliers: 0 };
  // Finds a category or supplier by name, or adds it and counts it as created. An empty name gives
  // null, and adds nothing. It is called only for rows that passed the checks, so a refused row
  // leaves no new category behind.
  const idOf = (kind: 'categories' | 'suppliers', records: ShopRecords, column: string, name: unknown): number | null => {
    if (!present(name)) return null;
    const known = shop.records(records).find({ [column]: name });
    if (!known) created[kind]++;
    return (known ?? shop.records(records).add({ [column]: name, sort_order: 0, status: 1 })).id;
  };
  const products = shop.records('products');
  for (const [index, cells] of (rows as string[][]).entries()) {
    const { category, supplier, initial_stock, product_type, unit, ...fields } = Object.fromEntries(columns.map(([column, field]) => [field, cells[Number(column)]]));
    // The number is drawn before the checks, so a refused row without a barcode uses one up as
    // well.
    const barcode = fields.barcode || `99${String(shop.records('own_barcodes').add({}).id).padStart(6, '0')}`;
    // Only the first failing check is reported. `!(… > 0)` also catches a price that is no number,
    // which `<= 0` would let through. Rows stored earlier in the same import are found too, so a
    // barcode that is twice in the table is refused the second time.
    const error = !fields.product_name ? '商品名称不能为空' : !(Number(fields.retail_price) > 0) ? '售价必须大于0' : products.find({ barcode }) ? `条码 ${barcode} 已存在` : null;
    if (error) {
      // Rows are counted from 1, without the headings.
      errors.push({ row: index + 1, error });
      continue;
    }
    products.add({
      ...fields,
      barcode,
      unit: unit || '件',
      retail_price: Number(fields.retail_price),
      purchase_price: Number(fields.purchase_price),
      current_stock: Number(initial_stock),
      product_type: product_type?.includes('称重') ? 'weight' : 'normal',
      category_id: idOf('categories', 'product_categories', 'category_name', category),
      supplier_id: idOf('suppliers', 'suppliers', 'supplier_name', supplier),
      supplier_name: supplier || null,
      status: 1,
    });
  }
  const success_count = (rows as unknown[]).length - errors.length;
  // One stored row is enough for success: of three rows with one error, two succeed and one is
  // listed. An empty table fails.
  return { success: success_count > 0, message: `成功 ${success_count} 条`, data: { success_count, fail_count: errors.length, auto_created: created, errors } };
}
