/*
 * Builds the server requests for members, their levels, points settings, recharge packages, times
 * card templates and recharges. Each rule picks its action by the operation, except recharges and
 * points settings, which have one action for whatever comes. Member updates send just the changed
 * fields, while packages, templates and points settings first go through withStored, so that a
 * partial change does not empty the rest of the record.
 */
import { memberFields, normalizeGender } from '../../../models/member';
import { readList } from '../../../models/read-json';
import { coveredProducts } from '../../../models/times-card-template';
import { heldByDeleted, withStored } from './listed-there';
import { agreesIn, changedFields, type ChangeData, type Fields, first, recordExists, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

/**
 * Null, undefined, an empty text, '0000-00-00' and the word 'null' all become null; '1990-05-01'
 * passes unchanged.
 */
const birthdayOf = (value: unknown): string | null => {
  const text = value == null ? '' : String(value);
  return ['', '0000-00-00', 'null'].includes(text) ? null : text;
};

/**
 * Only the empty text becomes null; everything else keeps its value and type.
 */
const phoneOf = (value: unknown): unknown => (value === '' ? null : value);

/**
 * The entries after the spread replace those of the same name from the model, so the spread has to
 * stay first.
 */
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

/**
 * A field added to addedFields goes along with updates too, unless onlyAdded names it: phone stays
 * in, total_points drops out.
 */
const updatedFields: Fields = Object.fromEntries(Object.entries(addedFields).filter(([name]) => !onlyAdded.includes(name)));

const members: UploadRule = {
  request({ operation, data }) {
    if (operation === 'INSERT') return { kind: 'add', action: 'add', body: wholeRecord(data, addedFields) };
    if (operation === 'DELETE') {
      const { id, member_no, phone, merchant_id } = data;
      // A deletion carries only what identifies the member, not the rest of the queued data.
      return { kind: 'delete', method: 'DELETE', action: 'delete', body: { id, member_no, phone, merchant_id } };
    }
    return { kind: 'update', method: 'PUT', action: 'update', body: changedFields(data, updatedFields) };
  },
  existsWords: recordExists,
  mistaken: heldByDeleted('members', ['phone', 'member_no']),
};

/**
 * Both the query on the till's gifts and giftsIn read these names, so gifts have one shape
 * wherever they come from. Each name must be a column of member_recharge_gift_products.
 */
const giftColumns = ['product_id', 'barcode', 'product_name', 'quantity', 'limit_type', 'limit_quantity', 'valid_days', 'status'] as const;

/** A list that says nothing of gifts leaves those of the till. */
const giftsIn = ({ gift_products: gifts }: ChangeData): ChangeData =>
  Array.isArray(gifts) ? { gift_products: readList(gifts, (gift) => Object.fromEntries(giftColumns.map((name) => [name, gift[name]])), '储值赠品') } : {};

const rechargePackages: UploadRule = {
  async request({ operation, data }, run) {
    if (operation === 'INSERT') return { kind: 'add', action: 'add_recharge_config', body: data };
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete_recharge_config', body: data };
    const gift_products = await run.connection.query(`SELECT ${giftColumns.join(', ')} FROM member_recharge_gift_products WHERE recharge_config_id = ? ORDER BY id`, [Number(data.id)]);
    // The till's gifts come first so that a gift list from withStored replaces them, even an empty
    // one. Without such a list the key is absent and the till's gifts stay.
    return { kind: 'update', action: 'update_recharge_config', body: { gift_products, ...(await withStored(run, 'member_recharge_config', data, giftsIn)) } };
  },
  // The search names no package, so isIt alone picks the right one out of the list.
  listing: (data) => ({ search: { action: 'get_recharge_configs' }, isIt: agreesIn(data, 'name') }),
  // One of its name can be a deleted one.
  existsWords: [],
};

const timesCardTemplates: UploadRule = {
  async request({ operation, data }, run) {
    // The copy keeps the queued data untouched when applicable_product_ids is set below.
    const body = operation === 'UPDATE' ? await withStored(run, 'member_times_card_config', data) : { ...data };
    // Entries without an id drop out: ids 4, null and 9 give [4, 9]. With none left, the body gets
    // no applicable_product_ids from here.
    const products = coveredProducts(body.applicable_products).flatMap(({ id }) => id ?? []);
    if (products.length) body.applicable_product_ids = products;
    // Taking a template off sale is how the till deletes one.
    if (operation === 'DELETE' || (operation === 'UPDATE' && data.status === 0)) return { kind: 'delete', action: 'delete_times_card', body };
    return operation === 'INSERT' ? { kind: 'add', action: 'add_times_card', body: { ...body, card_type: data.card_type || 'times_card' } } : { kind: 'update', action: 'update_times_card', body };
  },
  listing: (data) => ({ search: { action: 'get_times_cards' }, isIt: agreesIn(data, 'card_name') }),
  existsWords: recordExists,
};

/**
 * Where first gets several names, their order is the precedence: a recharge_amount of 100 beside
 * an amount of 80 sends 100.
 */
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
    // A level is deleted through the query, not a body, and a missing level_code goes as an empty
    // text.
    return { kind: 'delete', method: 'DELETE', action: 'delete_level', query: { id: data.id, level_code: data.level_code ?? '' } };
  },
  existsWords: recordExists,
};

const pointsRules = [
  'earn_enabled', 'earn_amount', 'earn_points', 'redeem_enabled', 'redeem_min_points', 'redeem_ratio', 'redeem_max_percent',
  'points_expire_days', 'signup_enabled', 'signup_points', 'birthday_enabled', 'birthday_points',
] as const;

/** The server takes them whole, and would reset what is left out. */
const pointsSettings: UploadRule = {
  async request({ data }, run) {
    const rules = await withStored(run, 'member_points_settings', data);
    // One missing rule stops the whole request. A rule that is there with the value null still
    // counts as present.
    if (!pointsRules.every((name) => name in rules)) return null;
    return { kind: 'update', action: 'save_points_config', query: { merchant_id: run.merchantId }, body: Object.fromEntries(pointsRules.map((name) => [name, rules[name]])) };
  },
};

/**
 * Two pairs of table names share a rule. Packages of either name are completed from
 * member_recharge_config.
 */
export const memberRules: UploadRules = {
  members,
  member_levels: levels,
  member_points_settings: pointsSettings,
  recharge_packages: rechargePackages,
  member_recharge_config: rechargePackages,
  member_times_card_config: timesCardTemplates,
  member_recharge_records: rechargeRecords,
  recharge_records: rechargeRecords,
};
