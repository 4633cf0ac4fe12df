/*
 * Serves a payment channel that has one address for everything, where the body's service field
 * picks between charging, looking up and refunding. The signature is checked before the service is
 * read. Results and refusals both become XML: resp_code is '0' either way, and result_code tells
 * them apart.
 */
import type { Backend } from '../backend';
import type { Download, Routes } from '../call';
import type { Fields } from '../records';
import { accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';
import { fieldsText, md5 } from './signatures';

const wallets = { WECHAT: 'WXZF', ALIPAY: 'ZFBZF', UNIONPAY: 'UPSMZF', DCEP: 'DCPAY' };
const states = { paid: '2', asked: '0', closed: '6', declined: '8' };

export const leshuaRoutes: Routes = {
  'POST /payment-channels/leshua/cgi-bin/lepos_pay_gateway.cgi': {
    open: true,
    answer: ({ backend, body }) => xml({ resp_code: '0', ...orRefuse(() => carryOut(backend, body), (error_msg) => ({ result_code: '1', error_msg })) }),
  },
};

function carryOut(backend: Backend, body: Fields): Fields {
  const account = accountOf(backend, 'leshua', body.merchant_id);
  // The key follows the sorted fields as one more pair, and the digest is compared in upper case,
  // so a lower-case sign is declined.
  if (md5(`${fieldsText(body)}&key=${account.entry.trade_key}`).toUpperCase() !== body.sign) throw new Declined('签名错误');
  const customers = new Customers(backend, account);
  const { service, third_order_id: orderNo } = body;
  if (service === 'upload_authcode') return told(customers.charge(orderNo, body.auth_code, body.amount));
  if (service === 'query_status') return told(customers.get(orderNo));
  if (service !== 'unified_refund') throw new Declined('未知服务');
  // Here third_order_id names the trade that was paid, and merchant_refund_id the refund itself.
  const refund = customers.refund(customers.get(orderNo), body.merchant_refund_id, body.refund_amount);
  return { result_code: '0', status: isUnderWay(refund) ? '10' : '11', refund_amount: refund.amount };
}

const told = ({ state, transaction_id, code }: Trade): Fields => ({ result_code: '0', status: states[state], leshua_order_id: transaction_id, pay_way: wallets[walletOf(code)] });

function xml(fields: Fields): Download {
  // CDATA lets texts with < or & stand unescaped.
  const elements = Object.entries(fields).map(([name, value]) => `<${name}><![CDATA[${String(value)}]]></${name}>`);
  return { content: Buffer.from(`<?xml version="1.0" encoding="UTF-8"?>\n<leshua>${elements.join('')}</leshua>`), type: 'text/xml; charset=utf-8' };
}
