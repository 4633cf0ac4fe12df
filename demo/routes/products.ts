import type { Shop } from '../backend';
import type { Call, Route, Routes } from '../call';
import type { Fields, Row } from '../records';
import { importRoutes } from './product-import';
import { add, change, list, once, page, present, remove, type Resource, rowsOf } from './resource';

const api = '/backend/merchant-backend/api/products.php';

const category: Resource = { records: 'product_categories', what: '分类', stored: ({ body }) => ({ category_name: body.name, sort_order: body.sort_order ?? 0, status: 1 }) };
const unit: Resource = { records: 'product_units', what: '单位', stored: ({ body }) => ({ unit_name: body.name, status: 1 }) };

export const productRoutes: Routes = {
  [`GET ${api}`]: list('products', 'products'),
  [`GET ${api} list`]: { answer: ({ shop, query }) => page('list', shop.records('products').all().filter(fits(query)), query) },
  [`POST ${api} create`]: {
    answer: (call) =>
      once(call, () => {
        const { shop, body } = call;
        if (isTaken(shop, body.barcode)) return { success: false, message: '条码已存在' };
        const { id } = shop.records('products').add({ status: 1, ...storedOf(shop, body), current_stock: Number(body.initial_stock ?? 0) });
        return { success: true, message: '商品已添加', data: { id } };
      }),
  },
  [`POST ${api} update`]: changeProduct(),
  [`POST ${api} delete`]: deleteProduct(),

  'GET /api/merchant/categories': list('product_categories', 'categories'),
  [`POST ${api} add-category`]: add({ ...category, numbers: [['category_name']] }),
  [`POST ${api} update-category`]: change(category),
  [`POST ${api} delete-category`]: remove(category),

  [`GET ${api} units`]: list('product_units'),
  [`POST ${api} add-unit`]: add({ ...unit, numbers: [['unit_name']] }),
  [`POST ${api} update-unit`]: change(unit),
  'DELETE /api/merchant/products delete-unit': remove(unit),

  ...importRoutes,

  'GET /backend/merchant-backend/api/product_batches_api.php list': list('product_batches'),
};

function changeProduct(): Route {
  return {
    answer(call) {
      const { shop, body } = call;
      const product = findProduct(shop, body.id, body.locate_barcode ?? body.barcode);
      if (!product) return { success: false, message: '商品不存在' };
      if (body.barcode !== product.barcode && isTaken(shop, body.barcode)) return { success: false, message: '条码已存在' };
      const store = (stock: unknown): Row => shop.records('products').change(product, { ...storedOf(shop, body), current_stock: stock });
      const answer: Fields = { success: true, message: '商品已更新', data: { id: product.id } };
      return once(call, () => {
        if (!present(body.stock_change_quantity)) {
          store(body.current_stock ?? body.stock ?? body.initial_stock ?? product.current_stock);
          return answer;
        }
        const { stock_change_type: change_type, stock_change_quantity: quantity, reference_no } = body;
        shop.records('stock_changes').add({ product_id: product.id, change_type, quantity, reference_no });
        tellOfStock(call, store(sum(product.current_stock, quantity)));
        return answer;
      });
    },
  };
}

/** What is deleted is listed no more, and keeps its barcode all the same. */
function deleteProduct(): Route {
  return {
    answer(call) {
      const product = call.shop.records('products').get(call.body.id);
      if (product) call.shop.records('deleted_products').add({ product_name: product.product_name, barcode: product.barcode });
      return remove({ records: 'products', what: '商品' }).answer(call);
    },
  };
}

const isTaken = (shop: Shop, barcode: unknown): boolean => present(barcode) && (['products', 'deleted_products'] as const).some((kind) => shop.records(kind).find({ barcode }) !== undefined);

/** What somebody searches for, and the category that they look through. */
const fits =
  ({ search, category }: Fields) =>
  ({ product_name, barcode, plu_code, category_id }: Row): boolean =>
    (!present(search) || [product_name, barcode, plu_code].some((text) => String(text ?? '').includes(String(search)))) && (!present(category) || String(category_id) === String(category));

/** The barcode tells a product before its id does: an id may still be the till's own. */
export function findProduct(shop: Shop, id: unknown, barcode: unknown): Row | undefined {
  const products = shop.records('products');
  const named = products.get(id);
  if (!present(barcode) || named?.barcode === barcode) return named;
  return products.find({ barcode }) ?? named;
}

/**
 * A till says what it sold, not what is left: several tills sell at the same time, and hear of each other's.
 * Goods with a second barcode take from their main product, which the till reports by itself.
 */
export function moveStock({ backend, shop }: Pick<Call, 'backend' | 'shop'>, items: unknown, direction: 1 | -1): void {
  for (const item of rowsOf(items)) {
    const product = findProduct(shop, item.product_id, item.barcode);
    if (!product || present(product.master_product_barcode)) continue;
    tellOfStock({ backend, shop }, shop.records('products').change(product, { current_stock: sum(product.current_stock, direction * Number(item.quantity)) }));
  }
}

const tellOfStock = ({ backend, shop }: Pick<Call, 'backend' | 'shop'>, product: Row): void =>
  backend.push.tell('products:updated', { action: 'updated', product_id: product.id, product }, shop.id);

/** Without the tails of binary fractions; grams are the smallest that is counted. */
const sum = (stock: unknown, change: unknown): number => Math.round((Number(stock ?? 0) + Number(change)) * 1000) / 1000;

const stockFields = ['initial_stock', 'stock', 'stock_change_type', 'stock_change_quantity', 'reference_no'];
const onlySent = new Set(['id', 'merchant_id', 'name', 'category_name', 'locate_barcode', ...stockFields]);

/** The fields of a product as it is kept, from those that a till sends. */
function storedOf(shop: Shop, body: Fields): Fields {
  const fields = Object.fromEntries(Object.entries(body).filter(([name]) => !onlySent.has(name)));
  // Only an empty text clears it.
  if (body.plu_code === null) delete fields.plu_code;
  if (present(body.name)) fields.product_name = body.name;
  if (present(body.category_name)) fields.category_id = categoryOf(shop, body.category_name).id;
  if (body.cost_price !== undefined) fields.purchase_price = body.cost_price;
  if (body.enable_points !== undefined) fields.allow_points = body.enable_points;
  // A stock change names the barcode only where there is one.
  if (!present(body.barcode) && !present(body.locate_barcode)) delete fields.barcode;
  return fields;
}

function categoryOf(shop: Shop, category_name: unknown): Row {
  const categories = shop.records('product_categories');
  return categories.find({ category_name }) ?? categories.add({ category_name, sort_order: 0, status: 1 });
}
