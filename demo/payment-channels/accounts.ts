/*
 * Invents the numbers and keys by which a merchant is known to each payment channel, and keeps
 * them as accounts in the backend's records. An agreement is drawn up once, when a channel is
 * first enabled for a merchant; later changes only switch it on or off. The till learns its half
 * through the payment configuration, and the channels' routes look up the same account by the
 * number that a request carries.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto';
import { sm2 } from 'sm-crypto-v2';
import type { Backend } from '../backend';
import type { Fields, Row } from '../records';
import { Declined } from './customers';

/** What a merchant agrees with an aggregator: the numbers and keys that the till is told, and what the aggregator keeps for itself. */
interface Agreement {
  /** The merchant's number there, as requests name it. */
  no: string;
  entry: Fields;
  /**
   * Stays in the account: paymentConfig copies only entry, so nothing from here reaches the till.
   */
  own?: Fields;
}

/**
 * As many random bytes as digits wanted give a far longer decimal number, of which the end is
 * kept: 6 bytes reach 281474976710655, cut to its last six digits. It stays a string because it
 * may begin with zeros.
 */
const digits = (length: number): string => BigInt(`0x${randomBytes(length).toString('hex')}`).toString().slice(-length);
const secret = (): string => randomBytes(16).toString('hex');

function rsaKeys(): { privateKey: string; publicKey: string } {
  return generateKeyPairSync('rsa', { modulusLength: 2048, privateKeyEncoding: { type: 'pkcs8', format: 'pem' }, publicKeyEncoding: { type: 'spki', format: 'pem' } });
}

const pem = (label: string, ...hex: string[]): string => `-----BEGIN ${label}-----\n${Buffer.from(hex.join(''), 'hex').toString('base64')}\n-----END ${label}-----\n`;

const agreements = {
  aifu() {
    const no = digits(10);
    return { no, entry: { mch_no: no, app_id: digits(12), api_key: secret() } };
  },
  haoda() {
    const no = digits(12);
    return { no, entry: { mcht_no: no, store_no: digits(6), app_id: digits(8), app_secret: secret(), sign_type: 'SHA-256' } };
  },
  leshua() {
    const no = digits(10);
    return { no, entry: { merchant_no: no, trade_key: secret() } };
  },
  shouqianba() {
    const no = digits(18);
    return { no, entry: { terminal_sn: no, terminal_key: secret() } };
  },
  jialian() {
    const no = digits(14);
    const [till, channel] = [sm2.generateKeyPairHex(), sm2.generateKeyPairHex()];
    const keys = { private_key_pem: pem('EC PRIVATE KEY', '30250201010420', till.privateKey), jialian_public_key_pem: pem('PUBLIC KEY', channel.publicKey) };
    // Two key pairs cross over: the till gets its own private key and the channel's public one,
    // the account keeps the other halves.
    return { no, entry: { mch_id: no, app_id: digits(16), org_code: digits(8), ...keys }, own: { publicKey: till.publicKey, privateKey: channel.privateKey, terminals: [] } };
  },
  suixingfu() {
    const no = digits(15);
    const { privateKey, publicKey } = rsaKeys();
    return { no, entry: { mno: no, org_id: digits(8), merchant_private_key: privateKey }, own: { publicKey } };
  },
  bichengfu() {
    const no = digits(12);
    const { privateKey, publicKey } = rsaKeys();
    return { no, entry: { app_id: digits(10), user_id: no, private_key: privateKey }, own: { publicKey } };
  },
  zhangyin() {
    const no = digits(12);
    return { no, entry: { app_code: digits(8), secret_id: secret(), mcht_no: no, store_no: digits(6) } };
  },
} satisfies Record<string, () => Agreement>;

/**
 * Follows from the agreements above, so a channel added there belongs to this type at once.
 */
export type DemoChannel = keyof typeof agreements;

/** Where each of them is reached below the demo server's own address. */
const addresses: Partial<Record<DemoChannel, string>> = { leshua: 'leshua/cgi-bin/lepos_pay_gateway.cgi', haoda: 'haoda/api', bichengfu: 'bichengfu/api' };
/**
 * Channels without an entry in the table are reached under their own name: aifu at
 * /payment-channels/aifu below the origin.
 */
const addressOf = (origin: string, channel: DemoChannel): string => `${origin}/payment-channels/${addresses[channel] ?? channel}`;

/** What the sample shop, and every other one, can be paid through. */
const usual: readonly DemoChannel[] = ['leshua', 'shouqianba', 'zhangyin'];

export interface Account extends Row {
  merchant_id: string;
  channel: DemoChannel;
  no: string;
  enabled: boolean;
  entry: Record<string, string>;
  own: Fields;
}

/** The account that a request names. */
export function accountOf(backend: Backend, channel: DemoChannel, no: unknown): Account {
  // Whether the account is enabled plays no part, so a sale can still be queried or refunded after
  // its channel was switched off.
  const account = backend.records('payment_accounts').find({ channel, no });
  if (!account) throw new Declined('商户不存在');
  return account as Account;
}

/** From now on the shop has these channels and no others. */
export function enableChannels(backend: Backend, merchantId: string, channels: readonly DemoChannel[]): void {
  const accounts = backend.records('payment_accounts');
  for (const channel of Object.keys(agreements) as DemoChannel[]) {
    const account = accounts.find({ merchant_id: merchantId, channel });
    const enabled = channels.includes(channel);
    // A known account keeps its numbers and keys when it is switched off and on again; new ones
    // would no longer fit what the till was told. The empty own is a default that an agreement
    // with its own part overwrites.
    if (account) accounts.change(account, { enabled });
    else if (enabled) accounts.add({ merchant_id: merchantId, channel, enabled, own: {}, ...agreements[channel]() });
  }
}

/** The merchant's payment configuration, as the back-end tells it to the till. */
export function paymentConfig(backend: Backend, merchantId: string, origin: string): Fields {
  const accounts = backend.records('payment_accounts');
  // One account is enough to skip this, even a disabled one, so a choice made earlier is not
  // reset. It has to come before the records are read below, or a new shop would get no channels.
  if (!accounts.find({ merchant_id: merchantId })) enableChannels(backend, merchantId, usual);
  const own = (accounts.all() as Account[]).filter((account) => account.merchant_id === merchantId);
  const entries = own.map(({ channel, enabled, entry }) => [channel, { enabled, ...entry, api_url: addressOf(origin, channel) }]);
  return { ...Object.fromEntries(entries), config_version: own.map(({ updated_at }) => String(updated_at)).sort().at(-1) };
}
