/*
 * Answers three calls of a payment channel, which charge a customer's code, look a trade up and
 * refund it. Before an operation runs, customersOf finds the account, checks signature and time,
 * and yields the Customers to work on. Trades leave through told, which puts states and wallets
 * into the channel's codes.
 */
import { createHash } from 'node:crypto';
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';
import { isOfNow } from './signatures';

const path = '/payment-channels/haoda/api/hzg/v2/unitedtrade';
const wallets = { WECHAT: 'wxpay', ALIPAY: 'alipay', UNIONPAY: 'ysfpay', DCEP: 'dcep' };
const states = { asked: '1', paid: '2', closed: '5', declined: '7' };

const operation = (carryOut: (customers: Customers, body: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => orRefuse(() => ({ resultCode: '1', ...carryOut(customersOf(call), call.body) }), (errorDesc) => ({ resultCode: '0', errorDesc })),
});

export const haodaRoutes: Routes = {
  [`POST ${path}/micro_pay`]: operation((customers, { outOrderNo, barCode, transAmount }) => told(customers.charge(outOrderNo, barCode, transAmount))),
  [`POST ${path}/query_status`]: operation((customers, { outOrderNo }) => told(customers.get(outOrderNo))),
  [`POST ${path}/refund`]: operation((customers, { outOrderNo, outRefundNo, refundAmount }) => {
    const refund = customers.refund(customers.get(outOrderNo), outRefundNo, refundAmount);
    return { refundStatus: isUnderWay(refund) ? '1' : '2', outRefundNo, refundOrderNo: String(refund.id), refundAmount: String(refund.amount) };
  }),
};

function customersOf({ backend, body, text, headers }: Call): Customers {
  const account = accountOf(backend, 'haoda', body.mchtNo);
  const kind = headers['x-sign-type'] === 'SHA-256' ? 'sha256' : 'md5';
  // Timestamp, secret and text are joined with nothing between them. It hashes text, not a new
  // serialisation of body, since other spacing would change the digest.
  const sign = createHash(kind).update(`${String(headers['x-timestamp'])}${account.entry.app_secret}${text}`).digest('base64');
  if (headers['x-up-appid'] !== account.entry.app_id || headers['x-sign'] !== sign) throw new Declined('签名错误');
  // The timestamp is part of the hash above, so an old request can't be given a new time without
  // being signed again.
  if (!isOfNow(headers['x-timestamp'])) throw new Declined('请求时间已过期');
  return new Customers(backend, account);
}

function told({ state, amount, refunded, order_no, transaction_id, code }: Trade): Fields {
  // Refunds outrank the state: of 500, a refunded 0 gives the state's own code, 200 gives '3' and
  // 500 gives '4'.
  const tradeStatus = refunded === 0 ? states[state] : refunded === amount ? '4' : '3';
  return { tradeStatus, outOrderNo: order_no, orderNo: transaction_id, paymentType: wallets[walletOf(code)], transAmount: String(amount) };
}
