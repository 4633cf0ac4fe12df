import { DatabaseConnection } from '../../database/connection';
import type { Statement } from '../../database/executor';
import { Listeners } from '../../utils/listeners';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { AuthService } from '../session/auth-service';
import { saveSettings, setting } from '../shell/stored-settings';
import type { TaughtGoods } from './match-features';
import type { Shape } from './pan-region';

const firstFile = 'ai_features.db';

/** The file of whoever works here: the first merchant has the one that the till began with. */
export function learnedFile(): string {
  const merchant = shared(AuthService).currentMerchantIdStr;
  const first = setting('ai_features_merchant');
  return !merchant || !first || merchant === first ? firstFile : `ai_features_${merchant}.db`;
}

function claimFile(): string {
  const merchant = shared(AuthService).currentMerchantIdStr;
  if (merchant && !setting('ai_features_merchant')) void saveSettings({ ai_features_merchant: merchant });
  return learnedFile();
}

const schema = [
  `CREATE TABLE IF NOT EXISTS product_features (
    id INTEGER PRIMARY KEY AUTOINCREMENT, sku_id TEXT NOT NULL, product_name TEXT NOT NULL, feature_vector BLOB NOT NULL, image_path TEXT,
    created_at TEXT DEFAULT (datetime('now','localtime')), model TEXT NOT NULL DEFAULT 'resnet18')`,
  'CREATE INDEX IF NOT EXISTS idx_pf_sku ON product_features(sku_id)',
  "CREATE TABLE IF NOT EXISTS dynamic_threshold (sku_id TEXT PRIMARY KEY, confidence REAL NOT NULL, updated_at TEXT DEFAULT (datetime('now','localtime')))",
  "CREATE TABLE IF NOT EXISTS area_aspect_ratio (sku_id TEXT PRIMARY KEY, area_ratio REAL NOT NULL, aspect REAL NOT NULL, updated_at TEXT DEFAULT (datetime('now','localtime')))",
  'CREATE TABLE IF NOT EXISTS ai_sync_log (sku_id TEXT PRIMARY KEY, version INTEGER NOT NULL)',
].map((sql) => ({ sql }));

/** Samples that are read at once: 400 KB of them, which the page has between two frames. */
const together = 200;
const mostSamples = 20;

const toBytes = (sample: Float32Array): Uint8Array => new Uint8Array(sample.buffer, sample.byteOffset, sample.byteLength);
/** Bytes from the host lie anywhere in its message. */
const toSample = (bytes: Uint8Array): Float32Array => new Float32Array(bytes.slice(0, bytes.length - (bytes.length % 4)).buffer);

/** Each change is numbered, in one sequence for all goods: by this other tills ask for what is new. */
const noteChange = (sku: string): Statement => ({ sql: 'INSERT OR REPLACE INTO ai_sync_log (sku_id, version) SELECT ?, COALESCE(MAX(version), 0) + 1 FROM ai_sync_log', args: [sku] });

/** Tells of which goods the store has learned from another till, or forgotten. */
export class LearnedElsewhere extends Listeners<readonly string[]> {}

/** Whoever uses the file waits for the one before. */
const turns = new Turns();

/** No two heaps of the same goods are alike: each new one counts a little. */
const blendShape = (sku: string, { areaRatio, aspect }: Shape): Statement => ({
  sql: `INSERT INTO area_aspect_ratio (sku_id, area_ratio, aspect) VALUES (?, ?, ?) ON CONFLICT (sku_id) DO UPDATE SET
    area_ratio = 0.6 * area_ratio + 0.4 * excluded.area_ratio, aspect = 0.6 * aspect + 0.4 * excluded.aspect, updated_at = excluded.updated_at`,
  args: [sku, areaRatio, aspect],
});

/** What was learned about the goods of one merchant: of whoever works here when it is made. Samples belong to the model that made them. */
export class FeatureStore {
  private readonly file = claimFile();

  constructor(readonly model: string) {}

  /** The file is open only while it is used: whoever clears the till finds it closed. */
  use<Result>(task: (connection: DatabaseConnection) => Promise<Result>): Promise<Result> {
    return turns.take(async () => {
      const connection = await DatabaseConnection.open(this.file);
      try {
        await connection.batch(schema);
        return await task(connection);
      } finally {
        await connection.close();
      }
    });
  }

  /** In slices, in the order in which they were taught; all goods where none are named. */
  read(take: (goods: TaughtGoods[]) => Promise<unknown>, skus?: readonly string[]): Promise<void> {
    return this.use(async (connection) => {
      const thresholds = new Map((await connection.query<{ sku_id: string; confidence: number }>('SELECT sku_id, confidence FROM dynamic_threshold')).map((row) => [row.sku_id, row.confidence]));
      for (let last = 0; ; ) {
        const rows = await connection.query<{ id: number; sku_id: string; product_name: string; feature_vector: Uint8Array }>(
          `SELECT id, sku_id, product_name, feature_vector FROM product_features WHERE id > ? AND model = ? ${skus ? 'AND sku_id IN (SELECT value FROM json_each(?))' : ''} ORDER BY id LIMIT ?`,
          [last, this.model, ...(skus ? [JSON.stringify(skus)] : []), together],
        );
        if (rows.length) await take(rows.map(({ sku_id: sku, product_name: name, feature_vector }) => ({ sku, name, samples: [toSample(feature_vector)], threshold: thresholds.get(sku) })));
        if (rows.length < together) return;
        last = rows.at(-1)!.id;
      }
    });
  }

  /** A code can have been that of other goods before: what these looked like is forgotten. */
  add(sku: string, name: string, samples: readonly Float32Array[], shape: Shape | null = null): Promise<void> {
    return this.use((connection) =>
      connection.transaction('learn', async (txn) => {
        await txn.batch([
          { sql: 'DELETE FROM dynamic_threshold WHERE sku_id IN (SELECT sku_id FROM product_features WHERE sku_id = ? AND product_name <> ?)', args: [sku, name] },
          { sql: 'DELETE FROM product_features WHERE sku_id = ? AND product_name <> ?', args: [sku, name] },
          ...samples.map((sample) => ({ sql: 'INSERT INTO product_features (sku_id, product_name, feature_vector, model) VALUES (?, ?, ?, ?)', args: [sku, name, toBytes(sample), this.model] })),
          {
            sql: 'DELETE FROM product_features WHERE sku_id = ? AND model = ? AND id NOT IN (SELECT id FROM product_features WHERE sku_id = ? AND model = ? ORDER BY id DESC LIMIT ?)',
            args: [sku, this.model, sku, this.model, mostSamples],
          },
          ...(shape ? [blendShape(sku, shape)] : []),
          noteChange(sku),
        ]);
      }),
    );
  }

  keepThreshold(sku: string, confidence: number): Promise<void> {
    return this.use(async (connection) => void (await connection.insert('dynamic_threshold', { sku_id: sku, confidence }, 'replace')));
  }

  /** All goods where none is named. Other tills forget them too. */
  forget(sku?: string): Promise<void> {
    return this.use((connection) =>
      connection.transaction('forget', async (txn) => {
        const skus = sku === undefined ? (await txn.query<{ sku_id: string }>('SELECT DISTINCT sku_id FROM product_features')).map((row) => row.sku_id) : [sku];
        for (const gone of skus) await txn.batch([{ sql: 'DELETE FROM product_features WHERE sku_id = ?', args: [gone] }, noteChange(gone)]);
      }),
    );
  }
}
