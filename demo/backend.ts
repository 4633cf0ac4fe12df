import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import { localTime } from './clock';
import type { DemoPrinter } from './devices/printer';
import type { DemoLabelPrinter } from './devices/label-printer';
import type { DemoLabelScale } from './devices/label-scale';
import type { DemoScale } from './devices/scale';
import { DemoPush } from './push';
import { type Fields, Records, type Row, type ServerRecords, type ShopRecords } from './records';
import { Storage } from './storage';

export interface Account {
  /** A free number when it is left out. */
  merchantId?: string;
  phone: string;
  password: string;
  name: string;
}

/** A newer version of the till, as the check for updates offers it. */
export interface UpdatePackage {
  version: string;
  content: Uint8Array;
  force?: boolean;
  log?: string;
  fileName?: string;
  /** Its true digest when it is left out. */
  md5?: string;
}

/** One shop's records; no route sees another's. */
export interface Shop {
  id: string;
  records(kind: ShopRecords): Records;
}

const seconds = (): number => Math.floor(Date.now() / 1000);

/** Everything that the server keeps. */
export class Backend {
  update: UpdatePackage | undefined;
  /** How many milliseconds a customer takes who hesitates to pay. */
  hesitation = 5000;
  /** The one on the counter. */
  printer: DemoPrinter | undefined;
  labelPrinter: DemoLabelPrinter | undefined;
  scale: DemoScale | undefined;
  labelScale: DemoLabelScale | undefined;
  /** What the camera over the scale shows. */
  cameraPicture: Uint8Array | undefined;
  /** By name, the goods in it. */
  cameraGoods: string | undefined;
  /** What is heard in any recording. */
  words: string | undefined;
  readonly push = new DemoPush(this);
  private readonly storage: Storage | undefined;
  private readonly kept = new Map<string, Records>();

  constructor(folder: string | undefined) {
    this.storage = folder === undefined ? undefined : new Storage(folder);
    for (const { shop, kind, row } of this.storage?.load() ?? []) this.recordsOf(shop, kind).restore(row);
  }

  records(kind: ServerRecords): Records {
    return this.recordsOf('', kind);
  }

  merchant(merchantId: unknown): Row | undefined {
    return this.records('merchants').find({ merchant_id: merchantId });
  }

  shop(merchantId: unknown): Shop | undefined {
    const id = this.merchant(merchantId)?.merchant_id as string | undefined;
    return id === undefined ? undefined : { id, records: (kind) => this.recordsOf(id, kind) };
  }

  openShop({ merchantId, phone, password, name }: Account): Shop {
    const id = merchantId ?? this.freeMerchantId();
    this.records('merchants').add({ merchant_id: id, phone, password: sealPassword(password), merchant_name: name });
    return this.shop(id)!;
  }

  private freeMerchantId(): string {
    let id = 100_001;
    while (this.merchant(id)) id++;
    return String(id);
  }

  openSession(merchantId: string): string {
    const token = randomBytes(24).toString('hex');
    this.records('sessions').add({ merchant_id: merchantId, digest: digest(token) });
    return token;
  }

  /** The shop that a token speaks for. */
  shopOf(token: string): Shop | undefined {
    const session = this.records('sessions').find({ digest: digest(token) });
    return session && this.shop(session.merchant_id);
  }

  expireTokens(): void {
    const sessions = this.records('sessions');
    for (const session of sessions.all()) sessions.remove(session);
  }

  /** What one request changes reaches the file in one piece. */
  transaction<T>(work: () => T): T {
    return this.storage ? this.storage.transaction(work) : work();
  }

  close(): void {
    this.storage?.close();
  }

  private recordsOf(shop: string, kind: string): Records {
    const name = `${shop}/${kind}`;
    const known = this.kept.get(name);
    if (known) return known;
    const { storage } = this;
    const keeper = storage && { keep: (row: Row) => storage.keep(shop, kind, row), remove: (id: number) => storage.remove(shop, kind, id) };
    const records = new Records(keeper, kind === 'members' ? seconds : localTime);
    this.kept.set(name, records);
    return records;
  }
}

const digest = (token: string): string => createHash('sha256').update(token).digest('hex');

/** Cheap for a password store, as tests start many servers. */
const derive = (password: string, salt: Buffer): Buffer => scryptSync(password, salt, 32, { N: 1024 });

export function sealPassword(password: string): string {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}:${derive(password, salt).toString('hex')}`;
}

export function passwordFits(account: Fields, password: unknown): boolean {
  const [salt = '', key = ''] = String(account.password).split(':');
  return typeof password === 'string' && timingSafeEqual(derive(password, Buffer.from(salt, 'hex')), Buffer.from(key, 'hex'));
}
