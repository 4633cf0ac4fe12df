/*
 * Plays the aifu channel for the till: charge, query and refund, each over the simulated customers
 * of one merchant. A request first has its account found and its signature checked, then the work
 * is done, and a refusal on the way becomes an answer with code 9999 instead of an error.
 */
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';
import { fieldsText, md5 } from './signatures';

const wallets = { WECHAT: 'WECHAT', ALIPAY: 'ALIPAY', UNIONPAY: 'YSF', DCEP: 'DCEP' };
const states = { asked: 1, paid: 2, declined: 3, closed: 6 };

const operation = (carryOut: (customers: Customers, body: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => orRefuse(() => ({ code: 0, msg: 'SUCCESS', data: carryOut(customersOf(call), call.body) }), (msg) => ({ code: 9999, msg })),
});

export const aifuRoutes: Routes = {
  'POST /payment-channels/aifu/api/pay/unifiedOrder': operation((customers, { mchOrderNo, channelExtra, amount }) => {
    const { authCode } = JSON.parse(String(channelExtra)) as Fields;
    // The charge answer uses other names than the query: state goes out as orderState, and
    // wayCodeType moves into a JSON string.
    const { state, wayCodeType, ...order } = told(customers.charge(mchOrderNo, authCode, amount));
    return { ...order, orderState: state, payOrderInfo: JSON.stringify({ wayCodeType }) };
  }),
  'POST /payment-channels/aifu/api/pay/query': operation((customers, { mchOrderNo }) => told(customers.get(mchOrderNo))),
  'POST /payment-channels/aifu/api/refund/refundOrder': operation((customers, { payOrderId, mchOrderNo, mchRefundNo, refundAmount }) => {
    const trade = payOrderId ? customers.byTransaction(payOrderId) : customers.get(mchOrderNo);
    const refund = customers.refund(trade, mchRefundNo, refundAmount);
    return { state: isUnderWay(refund) ? 1 : 2, refundOrderId: String(refund.id), mchRefundNo, refundAmount: refund.amount };
  }),
};

function customersOf({ backend, body }: Call): Customers {
  const account = accountOf(backend, 'aifu', body.mchNo);
  // The key belongs to the account, so the account must be found before the signature can be
  // checked.
  if (md5(`${fieldsText(body)}&key=${account.entry.api_key}`).toUpperCase() !== body.sign) throw new Declined('签名错误');
  return new Customers(backend, account);
}

/**
 * A full refund outranks the stored state: 500 paid and 500 refunded gives 5, with 200 refunded it
 * is still 2. Amounts are above zero, so an unpaid trade cannot match by accident.
 */
const told = ({ state, amount, refunded, order_no, transaction_id, code }: Trade): Fields => ({
  state: refunded === amount ? 5 : states[state],
  mchOrderNo: order_no,
  payOrderId: transaction_id,
  wayCodeType: wallets[walletOf(code)],
});
