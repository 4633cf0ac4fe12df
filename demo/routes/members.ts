/*
 * Serves the members of a shop and what belongs to them: levels, recharge offers, cards, coupons,
 * settings and histories. Plain lists and edits are made by the helpers of the resource module
 * from short descriptions, and only routes with rules of their own are written out. Most of those
 * find their member through memberOf, which other route modules use as well. Records sent for a
 * member pass through ofMember, so that they are kept under the shop's id for that member.
 */
import type { Shop } from '../backend';
import type { Call, Route, Routes } from '../call';
import type { Fields, Row, ShopRecords } from '../records';
import { add, change, list, page, present, remove, replace, type Resource, save } from './resource';

const api = '/backend/merchant-backend/api/members.php';

const workbooks = '/backend/merchant-backend/api/member_excel_parse.php';

const marketing = '/backend/merchant-backend/api/marketing_api.php';

const member: Resource = { records: 'members', what: '会员', numbers: [['member_no'], ['phone']] };
const level: Resource = { records: 'member_levels', what: '会员等级' };
const recharge: Resource = { records: 'member_recharge_config', what: '充值套餐' };
const timesCard: Resource = { records: 'member_times_card_config', what: '次卡' };
const template: Resource = { records: 'coupon_templates', what: '优惠券模板' };
/**
 * ofMember and the other function declarations below can be named up here because they are
 * hoisted; a const arrow function in their place would fail while the module loads.
 */
const coupon: Resource = { records: 'coupons', what: '优惠券', numbers: [['coupon_code']], stored: ofMember };

/**
 * Each key is also the action in the address of a route, built at the end of memberRoutes, so
 * renaming a key changes what the till has to call. That step gives each of them ofMember too.
 */
const ledgers = {
  add_balance_detail: { records: 'balance_details', what: '余额明细', numbers: [['member_id', 'source_no', 'change_type', 'amount_type']] },
  add_gift_claim: { records: 'member_gift_claim_records', what: '赠品领取记录', numbers: [['claim_no']] },
  add_times_card_consumption: { records: 'times_card_consumption', what: '次卡消费记录' },
  add_member_transaction: { records: 'member_transactions', what: '会员交易流水' },
} satisfies Record<string, Resource>;

export const memberRoutes: Routes = {
  [`GET ${api}`]: list('members', 'members'),
  [`GET ${api} list`]: {
    answer({ shop, query }) {
      const search = String(query.search ?? '');
      // One fitting field is enough, and a part of it will do. An empty search is contained in any
      // text, so it lists every member.
      const fits = ({ member_no, phone, member_name }: Row): boolean => [member_no, phone, member_name].some((text) => String(text ?? '').includes(search));
      const found = shop.records('members').all().filter(fits);
      return page('members', found, query);
    },
  },
  [`GET ${api} get`]: {
    // Takes whatever memberOf understands: a card number, a phone number or an id.
    answer({ shop, query }) {
      const found = memberOf(shop, query);
      return found ? { success: true, data: found } : { success: false, message: '会员不存在' };
    },
  },
  [`POST ${api} add`]: {
    answer(call) {
      const { member_no, principal_balance, gift_balance, total_points: points = 0 } = call.body;
      // A missing or unreadable part counts as 0, so 100 of principal without a gift gives a total
      // of 100.
      const total_balance = (Number(principal_balance) || 0) + (Number(gift_balance) || 0);
      // The order of the spread matters. The totals come before the body, so values that were sent
      // win over the worked-out ones; the card number comes after it, so that an empty one sent by
      // the till cannot replace the new number.
      const body: Fields = { total_balance, available_points: points, points, ...call.body, member_no: present(member_no) ? member_no : nextCardNo(call.shop) };
      // The general route for adding is built and called directly, with the completed body in
      // place of the one that was sent.
      const answer = add(member).answer({ ...call, body }) as Fields;
      // The card number goes back with the answer because it may have been given out just now. A
      // refusal is passed on as it is.
      return answer.success ? { ...answer, data: { ...(answer.data as Fields), member_no: body.member_no } } : answer;
    },
  },
  // A new phone can still be another card's.
  [`PUT ${api} update`]: change({ ...member, numbers: [['member_no']] }),
  [`DELETE ${api} delete`]: remove(member),

  [`POST /backend/miniprogram/api/member.php updateTags`]: {
    answer({ shop, body }) {
      const found = memberOf(shop, body);
      // An unknown member changes nothing and shows only as success false, without a message.
      if (found) shop.records('members').change(found, { tags: body.tags });
      return { success: found !== undefined };
    },
  },
  [`POST ${marketing} checkGroupQualification`]: {
    answer({ shop, body }) {
      const found = memberOf(shop, body);
      // The member's own group_price fields replace these two defaults; a member without any keeps
      // both.
      return found ? { success: true, data: { play_active: 1, state: 'NONE', ...(found.group_price as Fields | undefined) } } : { success: false, message: '会员不存在' };
    },
  },
  /** It holds for one order: who the member is has yet to be checked. */
  [`POST ${marketing} cashierPass`]: {
    answer({ shop, body }) {
      const found = memberOf(shop, body);
      if (!found) return { success: false, message: '会员不存在' };
      // Only the number 1 counts; text or true would not. The result is only reported, and nothing
      // is written to the member.
      const already_valid = (found.group_price as Fields | undefined)?.can_enjoy === 1;
      return { success: true, message: '已放行', data: { already_valid } };
    },
  },

  [`GET ${api} get_levels`]: list('member_levels', 'levels'),
  [`POST ${api} add_level`]: add({ ...level, numbers: [['level_code']] }),
  [`PUT ${api} update_level`]: change(level),
  [`DELETE ${api} delete_level`]: remove(level),
  [`GET ${api} check_level_members`]: {
    answer({ shop, query }) {
      // Compared as text, because an id in a query is text while the stored level_id may be a
      // number.
      const member_count = shop.records('members').all().filter(({ level_id }) => String(level_id) === query.id).length;
      return { success: true, data: { member_count } };
    },
  },

  [`GET ${api} get_recharge_configs`]: list('member_recharge_config', 'configs'),
  [`POST ${api} add_recharge_config`]: add(recharge),
  [`POST ${api} update_recharge_config`]: replace(recharge),
  [`POST ${api} delete_recharge_config`]: remove(recharge),

  [`GET ${api} get_times_cards`]: list('member_times_card_config', 'cards'),
  [`POST ${api} add_times_card`]: add(timesCard),
  [`POST ${api} update_times_card`]: replace(timesCard),
  [`POST ${api} delete_times_card`]: remove(timesCard),

  [`GET ${api} get_coupon_templates`]: list('coupon_templates', 'templates'),
  [`POST ${api} add_coupon`]: add(template),
  [`POST ${api} update_coupon`]: replace(template),
  [`GET ${api} get_coupons`]: list('coupons', 'coupons'),
  [`POST ${api} sync_coupon`]: save(coupon),
  [`GET ${api} get_member_coupons`]: list('member_coupons', 'member_coupons'),

  [`GET ${api} get_points_config`]: settings('member_points_settings', 'config'),
  [`GET ${api} get_settings`]: settings('member_settings', 'settings'),
  [`POST ${api} save_settings`]: saveSettings('member_settings', '会员设置已保存'),
  [`POST ${api} save_points_config`]: saveSettings('member_points_settings', '积分配置已保存'),
  [`POST ${workbooks}`]: { answer: readTable },

  [`GET ${api} get_member_transactions`]: list('member_transactions', 'records'),
  [`GET ${api} get_balance_details`]: historyOf('balance_details'),
  [`GET ${api} get_points_records`]: historyOf('member_points_records'),
  [`GET ${api} get_gift_claim_records`]: list('member_gift_claim_records', 'records'),
  [`GET ${api} get_times_card_consumptions`]: list('times_card_consumption', 'records'),
  [`GET ${api} get_recharge_records`]: list('member_recharge_records', 'records'),
  ...Object.fromEntries(Object.entries(ledgers).map(([action, ledger]) => [`POST ${api} ${action}`, add({ ...ledger, stored: ofMember })])),
};

/** Of all members, or of one card. */
function historyOf(records: ShopRecords): Route {
  return {
    answer({ shop, query }) {
      const { member_no } = query;
      // The filter runs before paging, so the pages are those of the one card. Without a card
      // number every row stays in.
      return page('records', shop.records(records).all().filter((row) => !present(member_no) || row.member_no === member_no), query);
    },
  };
}

/** Card number and phone tell a member; an id may still be the till's own. */
export function memberOf(shop: Shop, { member_no, member_phone, phone = member_phone, member_id }: Fields): Row | undefined {
  // The phone may come as phone or member_phone; the second is used only when the first is
  // undefined, not when it is empty or null.
  const members = shop.records('members');
  // The id is tried only when neither card number nor phone came. If one came and fits nobody, the
  // result is undefined, so that an id of the till's own cannot pick a different member.
  if (!present(member_no) && !present(phone)) return members.get(member_id);
  // The card number goes first, and the phone is tried only if it finds nobody. When the two
  // belong to different members, the card's member is the one returned.
  return (present(member_no) ? members.find({ member_no }) : undefined) ?? (present(phone) ? members.find({ phone }) : undefined);
}

/** What is sent of a member's belongings, with the member's own id. */
export function ofMember({ shop, body }: Call): Fields {
  // The shop's id is written over the one that was sent. For an unknown member the body stays as
  // it came, with its own member_id if it had one.
  const found = memberOf(shop, body);
  return found ? { ...body, member_id: found.id } : body;
}

/** A shop has one set of them, or none yet. */
function settings(records: ShopRecords, name: string): Route {
  return {
    answer({ shop }) {
      // The first row is the set in use, the same one that saveSettings changes.
      const [known] = shop.records(records).all();
      // With nothing saved yet the data is an empty list and not an object with an empty field.
      return { success: true, data: known ? { [name]: known } : [] };
    },
  };
}

function saveSettings(kind: ShopRecords, message: string): Route {
  return {
    answer({ shop, body }) {
      const records = shop.records(kind);
      // The first save adds the row and later ones change it, so saving again does not pile up
      // sets.
      const [known] = records.all();
      const { id } = known ? records.change(known, body) : records.add(body);
      return { success: true, message, data: { id } };
    },
  };
}

/** A member without a card gets the next one. */
function nextCardNo(shop: Shop): string {
  // The highest card number in use decides: after 80000005 comes 80000006, and a shop without
  // members starts at 80000001. A card number that is not numeric counts as 0 and so has no
  // influence.
  const last = shop.records('members').all().reduce((last, { member_no }) => Math.max(last, Number(member_no) || 0), 80_000_000);
  return String(last + 1);
}

/** Many programs save plain lines under the name of an old workbook; no others are read here. */
function readTable({ files: [file] }: Call): Fields {
  // A zero byte marks a binary workbook, which is treated like a missing file: no lines, hence no
  // headers and the error answer below. Blank lines are dropped.
  const lines = file && !file.content.includes(0) ? file.content.toString().split(/\r?\n/).filter(Boolean) : [];
  // The first line gives the headers. Lines are cut at every tab and comma, and quotes are not
  // understood, so a comma within quotes also starts a new column.
  const [headers, ...rows] = lines.map((line) => line.split(/[\t,]/));
  return headers ? { code: 200, data: { headers, rows, header_mapping: {} } } : { code: 500, message: '无法读取该文件' };
}
