/*
 * Lists, adds, changes and deletes members' times cards, takes uses off them, and books stock
 * records. A use lowers the card's count and writes a consumption record, but does not touch the
 * stock; the goods are booked by the separate inventory request. That one moves the stock only if
 * its record was newly added.
 */
import type { Routes } from '../call';
import type { Fields, Row } from '../records';
import { findProduct } from './products';
import { memberOf, ofMember } from './members';
import { add, change, page, present, remove, type Resource } from './resource';

const office = '/backend/merchant-backend/api/members.php';

/**
 * Changing and deleting look for `card_no` first and fall back on the id when that finds nothing.
 */
const card: Resource = { records: 'member_times_cards', what: '会员次卡', numbers: [['card_no']], stored: ofMember };

/** Members' own cards, and what is taken off them. */
export const timesCardRoutes: Routes = {
  [`GET ${office} get_member_times_cards`]: {
    answer({ shop, query }) {
      const cards = shop.records('member_times_cards').all();
      const owner = present(query.member_id) ? memberOf(shop, query) : undefined;
      // For an unknown member the owner's id is undefined, so the page holds no member's cards
      // instead of all of them. Ids are compared as text, because a query brings 5 as '5'.
      return page('cards', present(query.member_id) ? cards.filter(({ member_id }) => String(member_id) === String(owner?.id)) : cards, query);
    },
  },
  [`POST ${office} add_member_times_card`]: {
    answer(call) {
      // The configuration only has to exist; nothing is copied from it here.
      const template = call.shop.records('member_times_card_config').get(call.body.times_card_id);
      return template ? add(card).answer(call) : { success: false, message: '次卡配置不存在' };
    },
  },
  [`POST ${office} update_member_times_card`]: change(card),
  [`POST ${office} delete_member_times_card`]: remove(card),

  /** Each request takes a use: numbers and keys are not heeded here. */
  'POST /backend/miniprogram/api/member_join.php useTimesCard': {
    answer({ shop, body }) {
      const cards = shop.records('member_times_cards');
      const used = cards.get(body.member_times_card_id);
      if (!used) return { success: false, message: '次卡不存在' };
      const refusal = refusalOf(used);
      if (refusal) return { success: false, message: refusal };
      // Cards with nothing left were refused above. The last use takes 1 to 0 and makes the card
      // inactive at once.
      const remaining_times = Number(used.remaining_times) - 1;
      const status = remaining_times > 0 ? 'active' : 'inactive';
      cards.change(used, { remaining_times, status, used_times: Number(used.used_times ?? 0) + 1 });
      const { member_times_card_id, product_id, product_name, order_no } = body;
      // The member is taken from the card, not from the request.
      shop.records('times_card_consumption').add({ member_id: used.member_id, member_times_card_id: Number(member_times_card_id), product_id, product_name, order_no, times_used: 1 });
      return { success: true, message: '消费成功', data: { remaining_times, status } };
    },
  },

  /** The goods of a use left the shelves. */
  'POST /api/merchant/inventory create': {
    answer(call) {
      const { shop, body } = call;
      // Without `numbers`, `add` goes by the request's key and marks a repetition with
      // `is_duplicate`.
      const answer = add({ records: 'stock_records', what: '库存记录' }).answer(call) as Fields;
      const product = findProduct(shop, body.product_id, body.barcode);
      // The change carries its own sign: -2 on a stock of 10 leaves 8. A repeated request must not
      // get here, or the goods would leave twice.
      if (product && answer.success && !answer.is_duplicate) shop.records('products').change(product, { current_stock: Number(product.current_stock ?? 0) + Number(body.quantity_change ?? 0) });
      return answer;
    },
  },
};

/**
 * The count is checked before the status: a used-up card is inactive as well, and would otherwise
 * be reported as disabled.
 */
function refusalOf({ remaining_times, status }: Row): string | null {
  if (Number(remaining_times) <= 0) return '次卡已用完';
  return ['active', '1'].includes(String(status)) ? null : '次卡已停用';
}
