/*
 * Pairs the member tables with the server actions that take their changes. Times cards name an
 * action for each operation, while the ledgers name a single one.
 */
import { alwaysAdd, byOperation, type UploadRules } from './upload-rule';

export const memberLedgerRules: UploadRules = {
  member_times_cards: {
    request: byOperation({ INSERT: 'add_member_times_card', UPDATE: 'update_member_times_card', DELETE: 'delete_member_times_card' }),
    errorPrefix: '会员次卡同步失败: ',
  },
  balance_details: { request: alwaysAdd('add_balance_detail'), errorPrefix: '余额明细同步失败: ' },
  member_gift_claim_records: { request: alwaysAdd('add_gift_claim'), errorPrefix: '赠品领取记录同步失败: ' },
  times_card_consumption: { request: alwaysAdd('add_times_card_consumption'), errorPrefix: '次卡消费记录同步失败: ' },
  member_transactions: { request: alwaysAdd('add_member_transaction'), errorPrefix: '会员交易流水同步失败: ' },
  member_settings: {
    // Whatever the operation, the data goes as an update just as it was queued, with nothing laid
    // under it.
    request: ({ data }) => ({ kind: 'update', action: 'save_settings', body: data }),
    errorPrefix: '会员设置同步失败: ',
  },
};
