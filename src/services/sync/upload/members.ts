import { memberFields, normalizeGender } from '../../../models/member';
import { parseJson } from '../../../utils/json';
import { byOperation, changedFields, type ChangeData, type Fields, first, recordExists, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

const birthdayOf = (value: unknown): string | null => {
  const text = value == null ? '' : String(value);
  return ['', '0000-00-00', 'null'].includes(text) ? null : text;
};

const phoneOf = (value: unknown): unknown => (value === '' ? null : value);

const addedFields: Fields = {
  ...memberFields.sent(),
  phone: { as: phoneOf },
  birthday: { as: birthdayOf },
  gender: { as: normalizeGender },
  total_points: { otherwise: 0 },
  source: { otherwise: 'pos' },
};

/** Balances and points are the server's own business after the first sending. */
const onlyAdded = 'total_balance principal_balance gift_balance available_points total_points total_amount total_times avatar source'.split(' ');

const updatedFields: Fields = Object.fromEntries(Object.entries(addedFields).filter(([name]) => !onlyAdded.includes(name)));

const members: UploadRule = {
  request({ operation, data }) {
    if (operation === 'INSERT') return { kind: 'add', action: 'add', body: wholeRecord(data, addedFields) };
    if (operation === 'DELETE') {
      const { id, member_no, phone, merchant_id } = data;
      return { kind: 'delete', method: 'DELETE', action: 'delete', body: { id, member_no, phone, merchant_id } };
    }
    return { kind: 'update', method: 'PUT', action: 'update', body: changedFields(data, updatedFields) };
  },
  existsWords: recordExists,
};

const rechargePackages: UploadRule = {
  request: byOperation({ INSERT: 'add_recharge_config', UPDATE: 'update_recharge_config', DELETE: 'delete_recharge_config' }),
};

const timesCardTemplates: UploadRule = {
  request({ operation, data }) {
    const body: ChangeData = { ...data };
    const products = productIds(data.applicable_products);
    if (products.length) body.applicable_product_ids = products;
    // Taking a template off sale is how the till deletes one.
    if (operation === 'DELETE' || (operation === 'UPDATE' && data.status === 0)) return { kind: 'delete', action: 'delete_times_card', body };
    body.card_type = data.card_type || 'times_card';
    return operation === 'INSERT' ? { kind: 'add', action: 'add_times_card', body } : { kind: 'update', action: 'update_times_card', body };
  },
  existsWords: recordExists,
};

function productIds(products: unknown): number[] {
  const list = typeof products === 'string' ? parseJson(products) : products;
  if (!Array.isArray(list)) return [];
  const ids = list.map((product: unknown) => {
    if (typeof product !== 'object' || product === null) return product;
    const { id, product_id } = product as ChangeData;
    return first(id, product_id);
  });
  return ids.filter((id): id is number => Number.isInteger(id));
}

const rechargeRecords: UploadRule = {
  request: ({ data }) => ({
    kind: 'add',
    action: 'recharge',
    body: {
      member_id: first(data.member_id),
      member_no: first(data.member_no, ''),
      member_phone: first(data.member_phone, ''),
      recharge_no: first(data.recharge_no),
      amount: first(data.recharge_amount, data.amount, 0),
      bonus_amount: first(data.bonus_amount, data.gift_amount, 0),
      payment_method: first(data.payment_method, 'cash'),
      operator_id: first(data.cashier_id, data.operator_id, 0),
      operator_name: first(data.cashier_name, data.operator_name, ''),
      remark: first(data.remark, ''),
      merchant_id: data.merchant_id,
      source: 'pos',
    },
  }),
};

const levels: UploadRule = {
  request({ operation, data }) {
    if (operation === 'INSERT') return { kind: 'add', action: 'add_level', body: data };
    if (operation === 'UPDATE') return { kind: 'update', method: 'PUT', action: 'update_level', body: data };
    return { kind: 'delete', method: 'DELETE', action: 'delete_level', query: { id: data.id, level_code: data.level_code ?? '' } };
  },
  existsWords: recordExists,
};

export const memberRules: UploadRules = {
  members,
  member_levels: levels,
  recharge_packages: rechargePackages,
  member_recharge_config: rechargePackages,
  member_times_card_config: timesCardTemplates,
  member_recharge_records: rechargeRecords,
  recharge_records: rechargeRecords,
};
