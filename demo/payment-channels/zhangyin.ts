/*
 * Serves a payment channel that tells the outcome of charges, refunds and queries by one
 * resultCode. Unfinished trades and refunds are returned with codes of their own, while failed
 * ones are thrown as Declined, so they leave the same way as a bad signature. The checks in
 * customersOf come before any operation.
 */
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, hasFailed, isUnderWay, orRefuse, type Refund, type Trade, walletOf } from './customers';
import { fieldsText, isOfNow, md5 } from './signatures';

const path = '/payment-channels/zhangyin/trade/united/v1';
const wallets = { WECHAT: 'WX', ALIPAY: 'ALI', UNIONPAY: 'UNION', DCEP: 'DCEP' };

const operation = (carryOut: (customers: Customers, body: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => orRefuse(() => carryOut(customersOf(call), call.body), (errorDesc) => ({ resultCode: '0', errorDesc })),
});

export const zhangyinRoutes: Routes = {
  [`POST ${path}/microPay.json`]: operation((customers, body) => told(customers.charge(body.outOrderNo, body.authCode, body.tradeAmount))),
  [`POST ${path}/query.json`]: operation((customers, body) => told(customers.get(body.outOrderNo))),
  [`POST ${path}/openRefund.json`]: operation((customers, body) => refundTold(customers.refund(customers.get(body.outOrderNo), body.outRefundNo, body.refundAmount))),
  [`POST ${path}/refundQuery.json`]: operation((customers, body) => refundTold(customers.getRefund(body.outRefundNo))),
};

function customersOf({ backend, body }: Call): Customers {
  const account = accountOf(backend, 'zhangyin', body.mchtNo);
  // Besides sign, signType stays out of the signed text, and the secret follows the last field
  // with no separator.
  if (md5(fieldsText(body, 'signType') + account.entry.secret_id).toUpperCase() !== body.sign) throw new Declined('签名错误');
  if (!isOfNow(body.timestamp)) throw new Declined('请求时间已过期');
  return new Customers(backend, account);
}

function told({ state, transaction_id, code }: Trade): Fields {
  // A trade still waiting for the customer is returned, not thrown, because it may yet be paid.
  if (state === 'asked') return { resultCode: '3', errorDesc: '用户输入密码中' };
  if (state !== 'paid') throw new Declined('支付失败');
  return { resultCode: '1', result: { orderNo: transaction_id, methodCode: wallets[walletOf(code)] } };
}

function refundTold(refund: Refund): Fields {
  // Failure has to be ruled out first: a failed refund that is no longer under way would otherwise
  // be told as '1', the code for done.
  if (hasFailed(refund)) throw new Declined('顾客账户无法收款');
  return { resultCode: isUnderWay(refund) ? '2' : '1', result: { outRefundNo: refund.refund_no, refundId: String(refund.id), refundAmount: refund.amount } };
}
