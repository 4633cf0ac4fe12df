import { parseJson } from '../../../utils/json';
import { byOperation, changedFields, type ChangeData, type Fields, first, recordExists, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

export function normalizeBirthday(value: unknown): string | null {
  const text = value == null ? '' : String(value);
  return ['', '0000-00-00', 'null'].includes(text) ? null : text;
}

const genders: Readonly<Record<string, string>> = { male: 'male', 男: 'male', m: 'male', 1: 'male', female: 'female', 女: 'female', f: 'female', 2: 'female' };

export const normalizeGender = (value: unknown): string => genders[String(value ?? '').toLowerCase()] ?? 'unknown';

const phoneOf = (value: unknown): unknown => (value === '' ? null : value);

/** What an update may change. Balances and points are the server's own business after the first sending. */
const masterFields: Fields = {
  id: {},
  member_name: { from: ['member_name', 'name'] },
  phone: { as: phoneOf },
  level_id: {},
  member_level: {},
  birthday: { as: normalizeBirthday },
  gender: { as: normalizeGender },
  status: { otherwise: 1 },
  merchant_id: {},
  wechat_openid: {},
  alipay_userid: {},
  wechat_unionid: {},
  service_openid: {},
  tags: {},
  pay_password: {},
  pay_password_enabled: { otherwise: 0 },
  debt: { otherwise: 0 },
  credit_limit: { otherwise: 0 },
  remarks: {},
};

const addedFields: Fields = {
  ...masterFields,
  member_no: { from: ['member_no', 'card_no'] },
  total_balance: { from: ['total_balance', 'balance'], otherwise: 0 },
  principal_balance: { otherwise: 0 },
  gift_balance: { otherwise: 0 },
  available_points: { from: ['available_points', 'points'], otherwise: 0 },
  total_points: { otherwise: 0 },
  total_amount: { otherwise: 0 },
  total_times: { otherwise: 0 },
  avatar: {},
  source: { otherwise: 'pos' },
};

const updatedFields: Fields = { ...masterFields, member_no: {}, last_consume_at: {}, address: {} };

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
