import { S } from '../../../l10n/localization-service';
import { matchHeaders } from '../../../utils/match-headers';
import { pause } from '../../../utils/pause';
import { partOfCentFault } from '../product-prices';

/** A product as a spreadsheet says it is. */
export interface ImportRow {
  /** Of the sheet, whose head is row 1. */
  rowNumber: number;
  /** Empty where the server is to make one. */
  barcode: string;
  name: string;
  unit: string;
  category: string;
  retailPrice: number;
  purchasePrice: number | null;
  productType: string;
  pluCode: number | null;
  supplier: string;
  stock: number;
  mnemonicCode: string;
  /** Why it cannot be sent as it is. */
  fault: string | null;
}

/** How heads name the fields; the retail price comes last, since its words stand in those of the others. */
const words = {
  barcode: ['商品条码', '条码', '条形码', 'barcode', '货号', '编码', 'code', 'sku'],
  product_name: ['商品名称', '名称', '商品名', 'name', '品名', '产品名称', '货品名称', 'product'],
  purchase_price: ['进价', '进价/元', '进货价', '进货价格', '成本价', '采购价', 'cost', 'purchase', '成本', '仓库成本/元', '仓库成本', '门店成本/元', '门店成本'],
  member_price: ['会员价', '会员价/元', '会员价格', 'vip价', 'vip价格', 'member_price', 'member'],
  wholesale_price: ['批发价', '批发价/元', '批发价格', 'wholesale', '批发', '订货批发单价/元', '订货批发单价'],
  unit: ['销售单位', '单位', 'unit', '计量单位', '包装单位', '库存单位', 'uom'],
  category: ['商品分组', '分类', '类别', 'category', '商品分类', '品类', '类别名称', '一级分类', '二级分类', 'class'],
  plu_code: ['plu码', 'plu', 'plu编码', '称重码'],
  product_type: ['是否称重商品', '计价方式', '商品类型', '类型', 'type', '是否称重', '称重', '规格属性', '商品属性', '销售方式'],
  supplier: ['供应商', '供货商', 'supplier', '厂商', '厂家', 'vendor'],
  stock: ['库存', '库存量', '库存数量', 'stock', '数量', '初始库存'],
  mnemonic_code: ['助记码'],
  retail_price: ['售价', '售价/元', '销售价', '零售价', '零售单价', '销售价格', '单价', '价格', 'price', 'retail', 'sell'],
} as const;

type Field = keyof typeof words;

/** By field, the column of a sheet. */
export type ImportColumns = Partial<Record<Field, number>>;

/** A column of numbers that somebody else gave to the goods is none of their barcodes. */
const findColumns = (heads: readonly string[]): ImportColumns => matchHeaders(heads.map((head) => (head.includes('编号') && !/条码|plu/i.test(head) ? '' : head)), words);

/** So many rows are read in one go: the page draws in between. */
const readTogether = 100;

/** The rows of a sheet, without its blank ones. `columns` where somebody knows them already. */
export async function readImportRows([heads = [], ...rows]: readonly (readonly string[])[], columns: ImportColumns = findColumns(heads)): Promise<ImportRow[]> {
  const read: ImportRow[] = [];
  for (const [index, cells] of rows.entries()) {
    if (index % readTogether === readTogether - 1) await pause();
    if (cells.some((cell) => cell.trim())) read.push(readRow(index + 2, (field) => cells[columns[field] ?? -1]?.trim() ?? ''));
  }
  return read;
}

function readRow(rowNumber: number, text: (field: Field) => string): ImportRow {
  const numbers = { retail_price: readNumber(text('retail_price')), purchase_price: readNumber(text('purchase_price')), plu_code: readNumber(text('plu_code')), stock: readNumber(text('stock')) };
  const barcode = plain(text('barcode'));
  const wrong = (Object.keys(numbers) as (keyof typeof numbers)[]).find((field) => Number.isNaN(numbers[field]) || (field !== 'stock' && numbers[field]! < 0));
  const unreadable = lostDigits.test(barcode) ? 'barcode' : wrong;
  return {
    rowNumber,
    barcode,
    name: text('product_name'),
    unit: text('unit') || '个',
    category: text('category'),
    retailPrice: numbers.retail_price ?? 0,
    purchasePrice: numbers.purchase_price,
    productType: text('product_type'),
    pluCode: numbers.plu_code && Math.trunc(numbers.plu_code),
    supplier: text('supplier'),
    stock: numbers.stock ?? 0,
    mnemonicCode: text('mnemonic_code'),
    fault: unreadable ? S('batch_import.unreadable_number', { field: S(labels[unreadable]), text: text(unreadable) }) : partOfCentFault(numbers.retail_price ?? 0),
  };
}

const labels = { barcode: 'batch_import.col_barcode', retail_price: 'batch_import.col_retail_price', purchase_price: 'batch_import.col_purchase_price', plu_code: 'batch_import.col_plu', stock: 'batch_import.col_stock' } as const;

/** A spreadsheet writes a long code as 6.90123E+12 where its column is narrow. */
const lostDigits = /^\d(\.\d+)?E\+\d+$/i;

/** What was copied from a page or typed by an input method holds gaps, marks that nobody sees, and wide digits. */
const plain = (text: string): string => text.normalize('NFKC').replaceAll(/[\s\p{C}]/gu, '');

/** Null where nothing stands, NaN where it is no number: "¥1,299.00" is one, "面议" and "12,5" are none. */
function readNumber(text: string): number | null {
  const digits = plain(text).replaceAll(/[¥$]|,(?=\d{3}(?!\d))/g, '');
  if (!digits || digits === '-') return null;
  return /^-?(\d+\.?\d*|\.\d+)$/.test(digits) ? Number(digits) : NaN;
}
