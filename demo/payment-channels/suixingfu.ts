/*
 * Serves a payment channel whose requests wrap the business fields in reqData, with signature,
 * organisation and time beside it. customersOf checks this envelope before an operation works on
 * the inner data. Amounts come in yuan and reach Customers in cents. Refusals carry their reason
 * inside respData, where results also stand.
 */
import { verify } from 'node:crypto';
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';
import { fieldsText, isOfNow } from './signatures';

const path = '/payment-channels/suixingfu';
const states = { paid: 'SUCCESS', asked: 'PAYING', declined: 'FAIL', closed: 'CANCELED' };

const operation = (carryOut: (customers: Customers, data: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => orRefuse(() => ({ code: '0000', msg: '成功', respData: carryOut(customersOf(call), dataOf(call)) }), (bizMsg) => ({ code: '2010', msg: '业务失败', respData: { bizMsg } })),
});

export const suixingfuRoutes: Routes = {
  [`POST ${path}/order/reverseScan`]: operation((customers, { ordNo, authCode, amt }) => told(customers.charge(ordNo, authCode, cents(amt)))),
  [`POST ${path}/query/tradeQuery`]: operation((customers, { ordNo }) => told(customers.get(ordNo))),
  [`POST ${path}/order/cancel`]: operation((customers, { ordNo }) => told(customers.cancel(ordNo))),
  [`POST ${path}/order/refund`]: operation((customers, { ordNo, amt, origOrderNo, origSxfUuid }) => {
    const trade = customers.get(origOrderNo);
    // The uuid may be left out, but one that is sent has to belong to the trade found by its order
    // number.
    if (origSxfUuid !== undefined && origSxfUuid !== uuidOf(trade)) throw new Declined('原交易不存在');
    return { tranSts: isUnderWay(customers.refund(trade, ordNo, cents(amt))) ? 'REFUNDING' : 'REFUNDSUC' };
  }),
};

const dataOf = ({ body }: Call): Fields => body.reqData as Fields;

/** It takes yuan, always with two decimals. */
function cents(yuan: unknown): number {
  if (typeof yuan !== 'string' || !/^\d+\.\d\d$/.test(yuan)) throw new Declined('金额格式错误');
  // With exactly two decimals, dropping the point gives cents without floating-point arithmetic:
  // '12.30' becomes 1230 and '0.05' becomes 5.
  return Number(yuan.replace('.', ''));
}

function customersOf(call: Call): Customers {
  const account = accountOf(call.backend, 'suixingfu', dataOf(call).mno);
  // Only the outer names are sorted. The object reqData enters as JSON in its own key order, so
  // rebuilding it in another order would break the signature.
  const isSigned = verify('sha1', Buffer.from(fieldsText(call.body)), String(account.own.publicKey), Buffer.from(String(call.body.sign), 'base64'));
  if (!isSigned || call.body.orgId !== account.entry.org_id) throw new Declined('签名错误');
  if (!isOfNow(call.body.timestamp)) throw new Declined('请求时间已过期');
  return new Customers(call.backend, account);
}

const uuidOf = ({ transaction_id }: Trade): string => `sxf${transaction_id}`;

const told = (trade: Trade): Fields => ({
  tranSts: states[trade.state],
  ordNo: trade.order_no,
  sxfUuid: uuidOf(trade),
  transactionId: trade.transaction_id,
  payType: walletOf(trade.code),
});
