import type { Routes } from '../call';
import { paymentConfig } from '../payment-channels/accounts';

const api = '/backend/merchant-backend/api/pos_payment_api.php';

export const paymentRoutes: Routes = {
  [`GET ${api} config`]: { answer: ({ backend, shop, origin }) => ({ success: true, data: paymentConfig(backend, shop.id, origin) }) },
  [`POST ${api} get-openid`]: {
    /** The owner of a WeChat code is the member whose phone number it holds: two digits, the phone number, five more. */
    answer({ shop, body: { auth_code } }) {
      const code = String(auth_code);
      const member = shop.records('members').find({ phone: code.slice(2, 13) });
      const summary = member && { id: member.id, member_no: member.member_no, name: member.member_name, balance: member.total_balance, level_id: member.level_id, group_price: member.group_price };
      return { success: true, data: { openid: `demo-${code.slice(2, 13)}`, sub_openid: '', member: summary ?? null } };
    },
  },
};
