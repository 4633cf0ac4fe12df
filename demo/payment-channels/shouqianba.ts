/*
 * Serves a payment channel whose answers have two layers. The outer result_code tells whether the
 * request was accepted, and biz_response carries the outcome, so a declined trade comes back as
 * '200' with PAY_FAIL inside. customersOf checks the signature before an operation gets its
 * Customers, and told describes the trade in each result.
 */
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';
import { md5 } from './signatures';

const path = '/payment-channels/shouqianba/upay/v2';
const payways = { ALIPAY: '1', WECHAT: '3', UNIONPAY: '17', DCEP: '23' };
const states = { paid: 'PAID', asked: 'CREATED', declined: 'PAY_CANCELED', closed: 'CANCELED' };
const results = { paid: 'PAY_SUCCESS', asked: 'PAY_IN_PROGRESS', declined: 'PAY_FAIL', closed: 'PAY_FAIL' };

const operation = (carryOut: (customers: Customers, body: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => orRefuse(() => ({ result_code: '200', biz_response: carryOut(customersOf(call), call.body) }), (error_message) => ({ result_code: '400', error_message })),
});

export const shouqianbaRoutes: Routes = {
  [`POST ${path}/pay`]: operation((customers, body) => {
    const trade = customers.charge(body.client_sn, body.dynamic_id, body.total_amount);
    // The state is told twice in different words: a paid trade gives PAY_SUCCESS here and PAID as
    // the order_status in data.
    return { result_code: results[trade.state], data: told(trade) };
  }),
  [`POST ${path}/query`]: operation((customers, body) => ({ result_code: 'SUCCESS', data: told(customers.get(body.client_sn)) })),
  [`POST ${path}/cancel`]: operation((customers, body) => ({ result_code: 'CANCEL_SUCCESS', data: told(customers.cancel(body.client_sn)) })),
  [`POST ${path}/refund`]: operation((customers, { sn, client_sn, refund_request_no, refund_amount }) => {
    // The channel's own number wins when both are sent; client_sn counts only if sn is missing or
    // empty.
    const trade = sn ? customers.byTransaction(sn) : customers.get(client_sn);
    const refund = customers.refund(trade, refund_request_no, refund_amount);
    return { result_code: isUnderWay(refund) ? 'REFUND_IN_PROGRESS' : 'REFUND_SUCCESS', data: { ...told(trade), refund_request_no, refund_amount: String(refund.amount) } };
  }),
};

function customersOf({ backend, body, text, headers }: Call): Customers {
  const account = accountOf(backend, 'shouqianba', body.terminal_sn);
  // The header is the account's number, a space and the lower-case MD5 of the text followed
  // directly by the key.
  if (headers.authorization !== `${account.no} ${md5(text + account.entry.terminal_key)}`) throw new Declined('签名错误');
  return new Customers(backend, account);
}

const told = ({ state, amount, order_no, transaction_id, code }: Trade): Fields => ({
  sn: transaction_id,
  client_sn: order_no,
  order_status: states[state],
  payway: payways[walletOf(code)],
  total_amount: String(amount),
});
