/*
 * Speaks for a payment channel that signs with SM2 in both directions. Each call to operation
 * builds a table with one route, and its path serves both as the key and as part of the signed
 * text. A request's account is found first, then its signature is checked, then the work is done,
 * and refusals leave through signed just as results do. Terminals are kept in the account's own
 * field, where a charge looks for them.
 */
import { randomInt } from 'node:crypto';
import { sm2 } from 'sm-crypto-v2';
import type { Call, Download, Route, Routes } from '../call';
import type { Fields } from '../records';
import { type Account, accountOf } from './accounts';
import { Customers, Declined, isUnderWay, orRefuse, type Trade, walletOf } from './customers';

const root = '/payment-channels/jialian';
const wallets = { WECHAT: 'wxpay', ALIPAY: 'alipay', UNIONPAY: 'unionpay', DCEP: 'dcep' };
const states = { asked: '1', paid: '2', declined: '3', closed: '6' };
const der = { hash: true, der: true };

type CarryOut = (customers: Customers, call: Call, account: Account) => Fields;

const operation = (path: string, carryOut: CarryOut, number = 'mch_id'): Routes => ({
  [`POST ${root}${path}`]: {
    open: true,
    answer(call) {
      // Kept outside the callbacks because the answer is signed after them. It stays undefined if
      // no account is found; after a wrong signature it is set, so that refusal still goes out
      // signed.
      let account: Account | undefined;
      const answer = orRefuse(
        () => {
          account = accountOf(call.backend, 'jialian', call.body[number]);
          checkSignature(call, path, account);
          // The operation's fields come last and may replace ret_code, as adding a device does
          // with '00000'.
          return { ret_code: '00', ...carryOut(new Customers(call.backend, account), call, account) };
        },
        (ret_msg) => ({ ret_code: 'E1', ret_msg }),
      );
      return signed(path, JSON.stringify(answer), account);
    },
  } satisfies Route,
});

export const jialianRoutes: Routes = {
  ...operation('/open/trans/micropay', (customers, { body: { term_no, out_trade_no, auth_code, total_fee } }, { own }) => {
    if (!(own.terminals as unknown[]).includes(term_no)) throw new Declined('终端号不存在');
    return told(customers.charge(out_trade_no, auth_code, total_fee));
  }),
  ...operation('/open/trans/chnquery', (customers, { body }) => told(customers.get(body.out_trade_no))),
  ...operation('/open/trans/refunds', (customers, { body: { out_trade_no, ori_out_trade_no, total_fee } }) => {
    const refund = customers.refund(customers.get(ori_out_trade_no), out_trade_no, total_fee);
    return { status: isUnderWay(refund) ? '1' : '2', out_trade_no, total_fee: String(refund.amount) };
  }),
  ...operation('/open/merch/access/device/add', (_customers, { backend }, account) => {
    // The upper bound is exclusive, so the number has eight digits, from 10000000 to 99999999.
    const term_no = `T${randomInt(1e7, 1e8)}`;
    // Changing a record replaces own as a whole, so its other members, the keys among them, have
    // to be copied along with the longer list.
    backend.records('payment_accounts').change(account, { own: { ...account.own, terminals: [...(account.own.terminals as string[]), term_no] } });
    return { ret_code: '00000', term_no };
  }, 'merch_no'),
};

/**
 * Every part ends in a line break, the last one too; without it no signature would match.
 */
const lines = (...parts: unknown[]): string => ['POST', ...parts].map((part) => `${String(part)}\n`).join('');

function checkSignature({ text, headers }: Call, path: string, { own, entry }: Account): void {
  const sign = Buffer.from(String(headers['x-jlpay-sign']), 'base64').toString('hex');
  const content = lines(path, headers['x-jlpay-timestamp'], headers['x-jlpay-nonce'], text);
  if (headers['x-jlpay-appid'] !== entry.app_id || !sm2.doVerifySignature(content, sign, String(own.publicKey), der)) throw new Declined('签名错误');
}

function signed(path: string, text: string, account: Account | undefined): Download {
  const [time, nonce] = [String(Math.floor(Date.now() / 1000)), 'demo'];
  // Without an account there is no key: sign stays undefined and the header is left out.
  const sign = account && sm2.doSignature(lines(path, time, nonce, text), String(account.own.privateKey), der);
  return {
    content: Buffer.from(text),
    type: 'application/json',
    headers: { 'x-jlpay-timestamp': time, 'x-jlpay-nonce': nonce, ...(sign && { 'x-jlpay-sign': Buffer.from(sign, 'hex').toString('base64') }) },
  };
}

const told = ({ state, transaction_id, code }: Trade): Fields => ({ status: states[state], transaction_id, pay_type: wallets[walletOf(code)] });
