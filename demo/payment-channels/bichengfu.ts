/*
 * Plays the bichengfu channel for the till, with charge, query, refund and a query for refunds.
 * The envelope names the merchant and carries the signature, while the work reads only bizContent.
 * Success and refusal alike go back inside content, told apart by returnCode.
 */
import { verify } from 'node:crypto';
import type { Call, Route, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, hasFailed, isUnderWay, orRefuse, type Refund, type Trade, walletOf } from './customers';

const path = '/payment-channels/bichengfu/api/trade/secure';
const wallets = { WECHAT: 'wechat', ALIPAY: 'alipay', UNIONPAY: 'unionpay', DCEP: 'digiccy' };
const states = { paid: 'SUCCESS', asked: 'USERPAYING', declined: 'CLOSED', closed: 'CLOSED' };

const operation = (carryOut: (customers: Customers, content: Fields) => Fields): Route => ({
  open: true,
  answer: (call) => ({
    content: orRefuse(() => ({ returnCode: 'SUCCESS', ...carryOut(customersOf(call), call.body.bizContent as Fields) }), (returnMsg) => ({ returnCode: 'FAIL', returnMsg })),
  }),
});

export const bichengfuRoutes: Routes = {
  [`POST ${path}/aopF2F`]: operation((customers, { outTradeNo, authCode, totalFee }) => told(customers.charge(outTradeNo, authCode, totalFee))),
  [`POST ${path}/query`]: operation((customers, { outTradeNo }) => told(customers.get(outTradeNo))),
  [`POST ${path}/refund`]: operation((customers, { outTradeNo, outRefundNo, refundFee }) => refundTold(customers.refund(customers.get(outTradeNo), outRefundNo, refundFee))),
  [`POST ${path}/refundQuery`]: operation((customers, { outRefundNo }) => refundTold(customers.getRefund(outRefundNo))),
};

/** JSON with the members of every object in the order of their names. */
function ordered(value: unknown): string {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  // The signature covers text, so both sides must write the same object alike: {b: 1, a: "x"}
  // becomes {"a":"x","b":1}, and nested objects are sorted the same way.
  const members = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  return `{${members.map(([name, member]) => `${JSON.stringify(name)}:${ordered(member)}`).join(',')}}`;
}

function customersOf({ backend, body }: Call): Customers {
  // The signature cannot cover itself, so it is taken out before the rest is put in order and
  // verified with the till's public key.
  const { sign, ...envelope } = body;
  const account = accountOf(backend, 'bichengfu', body.userId);
  if (!verify('sha256', Buffer.from(ordered(envelope)), String(account.own.publicKey), Buffer.from(String(sign), 'base64'))) throw new Declined('签名错误');
  return new Customers(backend, account);
}

const told = ({ state, order_no, transaction_id, code }: Trade): Fields => ({ status: states[state], outTradeNo: order_no, tradeNo: transaction_id, method: wallets[walletOf(code)] });

/**
 * A code ending in 6 gives PROCESSING until done_at and CLOSED after it; one ending in 8 goes from
 * PROCESSING to SUCCESS.
 */
const refundTold = (refund: Refund): Fields => ({ status: isUnderWay(refund) ? 'PROCESSING' : hasFailed(refund) ? 'CLOSED' : 'SUCCESS', outRefundNo: refund.refund_no, refundFee: refund.amount });
