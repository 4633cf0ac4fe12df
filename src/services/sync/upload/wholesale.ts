import { byOperation, changedFields, type Fields, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

const customerFields: Fields = {
  id: {},
  customer_name: { from: ['wholesaler_name', 'customer_name'] },
  customer_code: { from: ['wholesaler_code', 'customer_code'] },
  contact_person: {},
  phone: {},
  email: {},
  address: {},
  credit_limit: { otherwise: 0 },
  discount_rate: { otherwise: 100 },
  status: { otherwise: 1 },
  merchant_id: {},
};

const customers: UploadRule = {
  request({ operation, data }) {
    if (operation === 'INSERT') return { kind: 'add', action: 'addWholesaleCustomer', body: wholeRecord(data, customerFields) };
    if (operation === 'UPDATE') return { kind: 'update', action: 'updateWholesaleCustomer', body: changedFields(data, customerFields) };
    return { kind: 'delete', action: 'deleteWholesaleCustomer', body: changedFields(data, customerFields) };
  },
  listing: ({ wholesaler_name: name }) => ({ search: { action: 'getWholesaleCustomers', keyword: String(name) }, isIt: (row) => (row.wholesaler_name ?? row.customer_name) === name }),
  errorPrefix: '批发客户同步失败: ',
};

const onlyExists = ['已存在'];

export const wholesaleRules: UploadRules = {
  wholesalers: customers,
  wholesale_orders: {
    request: byOperation({ INSERT: 'createWholesaleOrder', UPDATE: 'updateWholesaleOrder', DELETE: 'deleteWholesaleOrder' }),
    existsWords: onlyExists,
    errorPrefix: '批发订单同步失败: ',
  },
  wholesale_returns: {
    request: byOperation({ INSERT: 'createWholesaleReturn', UPDATE: 'updateWholesaleReturn', DELETE: 'deleteWholesaleReturn' }),
    existsWords: onlyExists,
    errorPrefix: '批发退货同步失败: ',
  },
};
