import { DatabaseConnection } from '../../database/connection';
import type { Row, Statement } from '../../database/executor';
import { debugLog } from '../../utils/debug-logger';
import type { TaughtGoods } from './match-features';

const file = 'ai_features.db';

const schema = [
  `CREATE TABLE IF NOT EXISTS product_features (
    id INTEGER PRIMARY KEY AUTOINCREMENT, sku_id TEXT NOT NULL, product_name TEXT NOT NULL, feature_vector BLOB NOT NULL, image_path TEXT,
    created_at TEXT DEFAULT (datetime('now','localtime')), model TEXT NOT NULL DEFAULT 'resnet18')`,
  'CREATE INDEX IF NOT EXISTS idx_pf_sku ON product_features(sku_id)',
  "CREATE TABLE IF NOT EXISTS dynamic_threshold (sku_id TEXT PRIMARY KEY, confidence REAL NOT NULL, updated_at TEXT DEFAULT (datetime('now','localtime')))",
  "CREATE TABLE IF NOT EXISTS area_aspect_ratio (sku_id TEXT PRIMARY KEY, area_ratio REAL NOT NULL, aspect REAL NOT NULL, updated_at TEXT DEFAULT (datetime('now','localtime')))",
  'CREATE TABLE IF NOT EXISTS ai_sync_log (sku_id TEXT PRIMARY KEY, version INTEGER NOT NULL)',
].map((sql) => ({ sql }));

/** Samples that are read at once: 2 MB of them. */
const together = 1000;
const mostSamples = 20;

/** What the tills of a shop tell each other. */
export interface LearnedData {
  model_type: string;
  feature_dim: number;
  version: number;
  /** Whether it is everything that is known. */
  full: boolean;
  items: LearnedItem[];
}

interface LearnedItem {
  sku: string;
  name: string;
  /** Base64; none for goods that were forgotten. */
  feats: string[];
  conf?: number;
  area?: number;
  aspect?: number;
}

const toBytes = (sample: Float32Array): Uint8Array => new Uint8Array(sample.buffer, sample.byteOffset, sample.byteLength);
/** Bytes from the host lie anywhere in its message. */
const toSample = (bytes: Uint8Array): Float32Array => new Float32Array(bytes.slice(0, bytes.length - (bytes.length % 4)).buffer);

/** Each change is numbered, in one sequence for all goods: by this other tills ask for what is new. */
const noteChange = (sku: string): Statement => ({ sql: 'INSERT OR REPLACE INTO ai_sync_log (sku_id, version) SELECT ?, COALESCE(MAX(version), 0) + 1 FROM ai_sync_log', args: [sku] });

/** What was learned about goods, for all merchants of this till: samples belong to the model that made them. */
export class FeatureStore {
  /** The file is open only while it is used: whoever clears the till finds it closed. */
  private work: Promise<unknown> = Promise.resolve();

  constructor(readonly model: string) {}

  /** In slices, in the order in which they were taught. */
  read(take: (goods: TaughtGoods[]) => Promise<unknown>): Promise<void> {
    return this.whileOpen(async (connection) => {
      const thresholds = new Map((await connection.query<{ sku_id: string; confidence: number }>('SELECT sku_id, confidence FROM dynamic_threshold')).map((row) => [row.sku_id, row.confidence]));
      for (let last = 0; ; ) {
        const rows = await connection.query<{ id: number; sku_id: string; product_name: string; feature_vector: Uint8Array }>(
          'SELECT id, sku_id, product_name, feature_vector FROM product_features WHERE id > ? AND model = ? ORDER BY id LIMIT ?',
          [last, this.model, together],
        );
        if (rows.length) await take(rows.map(({ sku_id: sku, product_name: name, feature_vector }) => ({ sku, name, samples: [toSample(feature_vector)], threshold: thresholds.get(sku) })));
        if (rows.length < together) return;
        last = rows.at(-1)!.id;
      }
    });
  }

  add(sku: string, name: string, samples: readonly Float32Array[]): Promise<void> {
    return this.whileOpen((connection) =>
      connection.transaction('learn', async (txn) => {
        await txn.batch([
          ...samples.map((sample) => this.sampleOf(sku, name, toBytes(sample))),
          {
            sql: 'DELETE FROM product_features WHERE sku_id = ? AND model = ? AND id NOT IN (SELECT id FROM product_features WHERE sku_id = ? AND model = ? ORDER BY id DESC LIMIT ?)',
            args: [sku, this.model, sku, this.model, mostSamples],
          },
          noteChange(sku),
        ]);
      }),
    );
  }

  keepThreshold(sku: string, confidence: number): Promise<void> {
    return this.whileOpen(async (connection) => void (await connection.insert('dynamic_threshold', { sku_id: sku, confidence }, 'replace')));
  }

  /** All goods where none is named. Other tills forget them too. */
  forget(sku?: string): Promise<void> {
    return this.whileOpen((connection) =>
      connection.transaction('forget', async (txn) => {
        const skus = sku === undefined ? (await txn.query<{ sku_id: string }>('SELECT DISTINCT sku_id FROM product_features')).map((row) => row.sku_id) : [sku];
        for (const gone of skus) await txn.batch([{ sql: 'DELETE FROM product_features WHERE sku_id = ?', args: [gone] }, noteChange(gone)]);
      }),
    );
  }

  currentSyncVersion(): Promise<number> {
    return this.whileOpen(versionOf);
  }

  /** What changed after a version; everything from 0 on. */
  exportChangesSince(since: number, dimension: number): Promise<LearnedData> {
    return this.whileOpen(async (connection) => {
      const version = await versionOf(connection);
      const full = since <= 0;
      const changed = await connection.query<{ sku_id: string }>('SELECT sku_id FROM ai_sync_log WHERE version > ?', [since]);
      const taught = full ? await connection.query<{ sku_id: string }>('SELECT DISTINCT sku_id FROM product_features WHERE model = ?', [this.model]) : [];
      const items: LearnedItem[] = [];
      for (const sku of new Set([...changed, ...taught].map((row) => row.sku_id))) items.push(await this.itemOf(connection, sku));
      return { model_type: this.model, feature_dim: dimension, version, full, items };
    });
  }

  /** Takes over what another till has learned: how many goods, or -1 where its model is another. */
  async applySyncPayload({ model_type: model = '', feature_dim: theirs = 0, items = [] }: Partial<LearnedData>, dimension: number): Promise<number> {
    if (model !== this.model || (theirs > 0 && Math.trunc(theirs) !== dimension)) {
      debugLog(`❌ [AI同步] 模型不一致：主机=${model}/${theirs} 本机=${this.model}/${dimension}，拒绝同步`);
      return -1;
    }
    const statements = items.flatMap((item) => this.takenOver(item));
    if (items.length) await this.whileOpen((connection) => connection.transaction('learned elsewhere', (txn) => txn.batch(statements).then(() => undefined)));
    return items.length;
  }

  private async itemOf(connection: DatabaseConnection, sku: string): Promise<LearnedItem> {
    const samples = await connection.query<{ product_name: string; feature_vector: Uint8Array }>('SELECT product_name, feature_vector FROM product_features WHERE sku_id = ? AND model = ? ORDER BY id', [sku, this.model]);
    const [threshold] = await connection.query<{ confidence: number }>('SELECT confidence FROM dynamic_threshold WHERE sku_id = ?', [sku]);
    const [shape] = await connection.query<{ area_ratio: number; aspect: number }>('SELECT area_ratio, aspect FROM area_aspect_ratio WHERE sku_id = ?', [sku]);
    return {
      sku,
      name: samples[0]?.product_name ?? '',
      feats: samples.map(({ feature_vector }) => toBase64(feature_vector)),
      ...(threshold && { conf: threshold.confidence }),
      ...(shape && { area: shape.area_ratio, aspect: shape.aspect }),
    };
  }

  /** Throws for what is no such item: then nothing of the whole is taken. */
  private takenOver({ sku, name = '', feats = [], conf, area, aspect }: LearnedItem): Statement[] {
    const numbers = [conf, area, aspect].filter((value) => value !== undefined && value !== null);
    if (typeof sku !== 'string' || !numbers.every((value) => Number.isFinite(value))) throw new TypeError('no learned data');
    const tables = ['product_features', 'dynamic_threshold', 'area_aspect_ratio'];
    const gone = tables.map((table) => ({ sql: `DELETE FROM ${table} WHERE sku_id = ?`, args: [sku] }));
    const samples = feats.map((sample) => this.sampleOf(sku, String(name), fromBase64(sample)));
    return [
      ...gone,
      ...samples,
      ...(typeof conf === 'number' ? [{ sql: 'INSERT INTO dynamic_threshold (sku_id, confidence) VALUES (?, ?)', args: [sku, conf] }] : []),
      ...(typeof area === 'number' && typeof aspect === 'number' ? [{ sql: 'INSERT INTO area_aspect_ratio (sku_id, area_ratio, aspect) VALUES (?, ?, ?)', args: [sku, area, aspect] }] : []),
    ];
  }

  private sampleOf(sku: string, name: string, bytes: Uint8Array): Statement {
    return { sql: 'INSERT INTO product_features (sku_id, product_name, feature_vector, model) VALUES (?, ?, ?, ?)', args: [sku, name, bytes, this.model] };
  }

  private whileOpen<Result>(work: (connection: DatabaseConnection) => Promise<Result>): Promise<Result> {
    const result = this.work.then(async () => {
      const connection = await DatabaseConnection.open(file);
      try {
        await connection.batch(schema);
        return await work(connection);
      } finally {
        await connection.close();
      }
    });
    this.work = result.catch(() => undefined);
    return result;
  }
}

async function versionOf(connection: DatabaseConnection): Promise<number> {
  const [row] = await connection.query<Row & { version: number | null }>('SELECT MAX(version) AS version FROM ai_sync_log');
  return row?.version ?? 0;
}

const toBase64 = (bytes: Uint8Array): string => btoa(Array.from(bytes, (byte) => String.fromCodePoint(byte)).join(''));
const fromBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), (character) => character.codePointAt(0)!);
