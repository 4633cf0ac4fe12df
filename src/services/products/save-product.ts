import { moveAside } from '../../database/adopt-server-id';
import { currentId, database } from '../../database/database-helper';
import { type Executor, places, type Row, type Values } from '../../database/executor';
import { storeChange, type StoredRecord } from '../../database/store-change';
import { isAddress, isWeighedType, Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { localDateText, localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { StorageService } from '../session/storage-service';
import { saveRuleFor } from '../sync/download/rules';
import { mergeRecords } from '../sync/download/save-run';
import { attempt } from './attempt';
import { changeProduct } from './change-product';
import { CentralBarcodeService } from './codes/central-barcode-service';
import { DuplicateProductException } from './duplicate-product-exception';
import { generateMnemonicCode } from './codes/mnemonic-code';
import { ProductBatchService } from './shelf/product-batch-service';
import { productRow, withOneWeighing } from './product-row';

/** A new product, or an edit of the one that `before` shows as the edit found it. */
export interface ProductSave {
  product: Product;
  before?: Product | null;
}

/**
 * Stores products that belong together, all of them or none. Answers their ids; null where one that was edited is there no
 * longer. What an edit left alone stays as it is stored by now, such as a stock from which was sold meanwhile.
 */
export async function saveProducts(saves: readonly ProductSave[]): Promise<number[] | null> {
  const whole = saves.map(({ product, before }) => ({ before, product: before ? withOneWeighing(product, before) : { ...product, unit: product.unit || '件' } }));
  const rows = await database()
    .transaction('save products', async (txn) => {
      const stored: StoredRecord[] = [];
      for (const { product, before } of whole) stored.push(await (before ? storeEdit(txn, product, before) : insertProduct(txn, product)));
      return stored;
    })
    .catch((error: unknown) => {
      if (!(error instanceof ProductGone)) throw error;
      debugLog(`⚠️ 更新商品失败: ${error.message}`);
      return null;
    });
  if (!rows) return null;
  for (const [index, { product, before }] of whole.entries()) {
    const row = rows[index]!;
    if (before) void shared(OperationLogService).logProductEdit(product.name);
    else await followNewProduct(row.id, product);
  }
  return rows.map(({ id }) => id);
}

/** Answers the new product's id; null when it could not be stored. */
export async function createProduct(product: Product): Promise<number | null> {
  try {
    return (await saveProducts([{ product }]))?.[0] ?? null;
  } catch (error) {
    if (error instanceof DuplicateProductException) throw error;
    debugLog(`❌ 创建商品失败: ${String(error)}`);
    return null;
  }
}

/** As `saveProducts`, for one product. */
export async function updateProduct(edited: Product, before: Product): Promise<boolean> {
  try {
    return (await saveProducts([{ product: edited, before }])) !== null;
  } catch (error) {
    if (!(error instanceof DuplicateProductException)) debugLog(`❌ 更新商品失败: ${String(error)}`);
    throw error;
  }
}

class ProductGone extends Error {
  constructor(id: number | null) {
    super(id === null ? '商品ID为空' : `未找到商品 ID=${id}`);
  }
}

async function followNewProduct(id: number, product: Product): Promise<void> {
  if (product.barcode && product.isWeighed !== 1) void addToLibrary(product);
  if (product.stock > 0 && (product.shelfLife ?? 0) > 0) {
    await shared(ProductBatchService).createBatch(id, product.productionDate || localDateText(), product.costPrice, product.stock, product.shelfLife!);
  }
  void shared(OperationLogService).logProductAdd(product);
}

async function insertProduct(txn: Executor, product: Product): Promise<StoredRecord> {
  await database().ensureProductRelationColumns(txn);
  await mustBeFree(txn, codesOf(product));
  const now = localTimeText();
  const row = { ...productRow(product), supplier_id: product.supplierId, mnemonic_code: product.mnemonic || generateMnemonicCode(product.name) };
  const category_name = product.categoryName || (await categoryName(txn, currentId('product_categories', product.categoryId)));
  return storeChange(txn, 'products', 'INSERT', { merchant_id: database().currentMerchantIdStr, ...row, created_at: now, updated_at: now }, { category_name });
}

/** Answers the whole row as it is now. */
async function storeEdit(txn: Executor, product: Product, before: Product): Promise<StoredRecord> {
  const id = currentId('products', product.id);
  await database().ensureProductRelationColumns(txn);
  const [stored] = id === null ? [] : await txn.query('SELECT * FROM products WHERE id = ?', [id]);
  if (!stored || id === null) throw new ProductGone(id);
  // Two products that have one barcode already can still be edited.
  const known = new Set([before, Product.fromJson(stored)].flatMap(codesOf));
  await mustBeFree(txn, codesOf(product).filter((code) => !known.has(code)), id);
  const found = productRow(withCurrentCategory(before));
  const wanted = productRow({ ...withCurrentCategory(product), mnemonic: product.name === before.name ? product.mnemonic : mnemonicAfterRename(product, stored) });
  const edited = Object.fromEntries(Object.entries(wanted).filter(([column, value]) => value !== found[column]));
  return (await changeProduct(txn, id, edited, (barcode) => ({ locate_barcode: barcode })))!;
}

/** A form can have been open while its category got another number. */
const withCurrentCategory = (product: Product): Product => ({ ...product, categoryId: currentId('product_categories', product.categoryId) });

/** A code that was made from the old name follows the new one; a code that somebody chose stays. */
function mnemonicAfterRename({ name, mnemonic }: Product, stored: Row): string | null {
  const oldName = String(stored.product_name ?? '').trim();
  const newName = name.trim();
  if (!newName || newName === oldName) return mnemonic;
  const current = mnemonic?.trim() || String(stored.mnemonic_code ?? '').trim();
  const chosen = current && current.toUpperCase() !== generateMnemonicCode(oldName);
  return chosen ? mnemonic : generateMnemonicCode(newName) || mnemonic;
}

/** What purchase and wholesale documents know of a product that they brought. */
const documentColumns = 'product_name barcode plu_code category_id retail_price purchase_price cost_price wholesale_price member_price current_stock unit unit_name product_image status'.split(' ');

/**
 * Keeps the local copy of a product that the server has numbered. One that is known here takes only what is given, and
 * what was changed here and is not sent yet stays. Another product that was made here, and has that number by chance,
 * makes room.
 */
export async function saveProductToLocalWithSupplier(product: Product, supplierId: string | number | null): Promise<boolean> {
  const { id, barcode } = product;
  if (id === null) {
    debugLog('❌ 保存商品到本地失败: 商品ID为空');
    return false;
  }
  return attempt('保存商品到本地失败', false, () =>
    database().transaction('product of the server', async (txn) => {
      const [stored] = await txn.query('SELECT * FROM products WHERE id = ?', [id]);
      const isStranger = stored && (!barcode || stored.barcode !== barcode);
      if (isStranger) await moveAside(txn, 'products', id);
      const [known] = isStranger ? await txn.query('SELECT * FROM products WHERE id = ?', [id]) : [stored];
      const row = known ? givenColumns(product, known, supplierId) : newLocalCopy(product, supplierId);
      const drafts = new Map([[id, { id, ...row }]]);
      await mergeRecords(txn, 'products', saveRuleFor('products'), { drafts, sources: drafts, merchantId: database().currentMerchantIdInt ?? 0 });
      return true;
    }),
  );
}

function newLocalCopy(product: Product, supplier_id: string | number | null): Values {
  const whole = productRow({ ...withCurrentCategory(product), unit: product.unit || '件' });
  const now = localTimeText();
  return {
    merchant_id: database().currentMerchantIdStr,
    ...Object.fromEntries(documentColumns.map((column) => [column, whole[column]])),
    product_type: product.productType ?? 'normal',
    mnemonic_code: product.mnemonic?.trim() || generateMnemonicCode(product.name) || null,
    supplier_id,
    created_at: now,
    updated_at: now,
  };
}

const unknownProduct = productRow(Product.create({ name: '', price: 0 }));

/** A document that says nothing of a price, a category or a stock says so with a zero or nothing at all. */
function givenColumns(product: Product, known: Row, supplierId: string | number | null): Values {
  const whole = productRow({ ...withCurrentCategory(product), mnemonic: mnemonicAfterRename(product, known), isWeighed: product.isWeighed ?? isWeighedType(product.productType) });
  const given = [...documentColumns, 'product_type', 'is_weighed', 'mnemonic_code'].filter((column) => column === 'status' || (whole[column] !== '' && whole[column] !== unknownProduct[column]));
  return { ...Object.fromEntries(given.map((column) => [column, whole[column]])), ...(supplierId === null ? {} : { supplier_id: supplierId }), updated_at: localTimeText() };
}

export const saveProductToLocal = (product: Product): Promise<boolean> => saveProductToLocalWithSupplier(product, null);

const codesOf = ({ barcode, extraBarcodes }: Product): string[] => [barcode, ...(extraBarcodes ?? [])].filter((code): code is string => !!code);

/** A barcode belongs to one product, on sale or not, until it is deleted; a further code only as long as its product is on sale. */
async function mustBeFree(txn: Executor, codes: readonly string[], ownId = 0): Promise<void> {
  if (!codes.length) return;
  const [holder] = await txn.query<{ code: string; name: string }>(
    `SELECT barcode AS code, COALESCE(product_name, '') AS name FROM products WHERE barcode IN (${places(codes)}) AND merchant_id = ? AND id <> ? AND (status = 1 OR is_absent = 0)
     UNION ALL
     SELECT further.barcode, COALESCE(product_name, '') FROM product_extra_barcodes further JOIN products ON products.id = further.product_id
       WHERE further.barcode IN (${places(codes)}) AND merchant_id = ? AND products.id <> ? AND status = 1
     LIMIT 1`,
    [...codes, database().currentMerchantIdStr, ownId, ...codes, database().currentMerchantIdStr, ownId],
  );
  if (holder) throw new DuplicateProductException(holder.code, holder.name);
}

async function categoryName(txn: Executor, id: number | null): Promise<string | null> {
  if (id === null) return null;
  const [category] = await txn.query<{ category_name: string | null }>('SELECT category_name FROM product_categories WHERE id = ?', [id]);
  return category?.category_name ?? null;
}

/** So that other shops find the product by its barcode. The shop's own copy never depends on it. */
const addToLibrary = ({ barcode, name, unit, categoryName, price, image }: Product): Promise<void> =>
  attempt('上传中央条码库失败（不影响本地保存）', undefined, async () => {
    const merchantId = await shared(StorageService).getMerchantId();
    if (!merchantId) return;
    const product = { barcode, product_name: name, unit_name: unit ?? '', category_name: categoryName ?? '', retail_price: price, image_url: isAddress(image) ? image : '' };
    await shared(CentralBarcodeService).uploadProduct(product, merchantId);
  });
