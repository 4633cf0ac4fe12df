/*
 * Ties the routes for suppliers, wholesale, product batches and promotions to the shared handlers
 * of `./resource`. Each resource names its records and the number that tells one from another, and
 * the handlers do the rest. Behaviour is therefore changed there or in a resource, not route by
 * route.
 */
import type { Routes } from '../call';
import { add, change, list, remove, type Resource, save } from './resource';

/**
 * Changes go to this script and lists come from the other, so a route under the wrong one is not
 * found by its caller.
 */
const sent = '/backend/merchant-backend/api/inventory-api.php';
const read = '/api/merchant/inventory-api.php';
const marketing = '/backend/merchant-backend/api/marketing.php';

/**
 * Adding a customer whose code is known already is refused, with the id of the one that has it.
 */
const customer: Resource = { records: 'wholesalers', what: '批发客户', numbers: [['customer_code']] };
const order: Resource = { records: 'wholesale_orders', what: '批发订单', numbers: [['wholesale_no']] };
/**
 * Promotions have no number: they are changed and deleted by id, and only the request's key tells
 * a repeated `add` from a second promotion.
 */
const activity: Resource = { records: 'promotions', what: '营销活动' };
/** An update writes whether it runs, also where nobody has said so. */
const editedActivity: Resource = { ...activity, stored: ({ body }) => ({ status: 0, ...body }) };
const goodsReturn: Resource = { records: 'wholesale_returns', what: '批发退货单', numbers: [['return_no']] };

/** Suppliers, wholesale customers and what is bought from the one and sold to the other. */
export const tradeRoutes: Routes = {
  [`GET ${read} getSuppliers`]: list('suppliers', 'records'),

  [`GET ${read} getWholesaleCustomers`]: list('wholesalers'),
  [`POST ${sent} addWholesaleCustomer`]: add(customer),
  [`POST ${sent} updateWholesaleCustomer`]: change(customer),
  [`POST ${sent} deleteWholesaleCustomer`]: remove(customer),
  [`GET ${read} getWholesaleOrders`]: list('wholesale_orders'),
  [`POST ${sent} createWholesaleOrder`]: add(order),
  [`POST ${sent} updateWholesaleOrder`]: change(order),
  [`POST ${sent} deleteWholesaleOrder`]: remove(order),
  [`POST ${sent} createWholesaleReturn`]: add(goodsReturn),
  [`POST ${sent} updateWholesaleReturn`]: change(goodsReturn),
  [`POST ${sent} deleteWholesaleReturn`]: remove(goodsReturn),

  'POST /backend/merchant-backend/api/product_batches_api.php sync': save({ records: 'product_batches', what: '商品批次', numbers: [['batch_no']] }),

  [`GET ${marketing} get_list`]: list('promotions'),
  [`POST ${marketing} add`]: add(activity),
  [`PUT ${marketing} update`]: change(editedActivity),
  [`DELETE ${marketing} delete`]: remove(activity),
};
