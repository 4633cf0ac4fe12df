/*
 * Reads what was learned about goods out of the feature store for other tills, and writes what
 * comes from them into it. An export gathers the goods' codes, feeds their samples, thresholds and
 * shapes to a packer in slices, and only then hands on the finished parts. An import opens a
 * parcel, compares its model with the own one, and replaces goods batch by batch in one
 * transaction. Each way into the database goes through the store's `use`, which takes turns, so
 * the private helpers are given the open connection.
 */
import type { DatabaseConnection } from '../../database/connection';
import type { Statement } from '../../database/executor';
import { fileUrl } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import type { LearnedGoods } from './exchange-data';
import { withPacker } from './exchange-line';
import { together } from './exchange-packer';
import type { FeatureStore } from './feature-store';

/** Values of a sample, as long as there is none to count them. */
const usualLength = (model: string): number => (model === 'efficientnet' ? 1280 : 512);

/**
 * MAX over an empty log yields one row with null, so a till without changes is at version 0.
 */
const versionIn = async (connection: DatabaseConnection): Promise<number> => (await connection.query<{ version: number | null }>('SELECT MAX(version) AS version FROM ai_sync_log'))[0]?.version ?? 0;

/** What this till has learned, in the shape in which the tills of a shop hand it to each other. */
export class ExchangeSamples {
  constructor(private readonly store: FeatureStore) {}

  get model(): string {
    return this.store.model;
  }

  currentSyncVersion(): Promise<number> {
    return this.store.use(versionIn);
  }

  /** How many goods are known. */
  count(): Promise<number> {
    // COUNT yields a row even for an empty table, so the first one is there. Twenty samples of one
    // product count once.
    return this.store.use(async (connection) => (await connection.query<{ count: number }>('SELECT COUNT(DISTINCT sku_id) AS count FROM product_features WHERE model = ?', [this.model]))[0]!.count);
  }

  featureDim(): Promise<number> {
    return this.store.use((connection) => this.lengthIn(connection));
  }

  /** Sends a parcel with what changed after a version, with everything from 0 on: part by part, until nobody listens. */
  exportChangesSince(since: number, send: (part: Uint8Array) => Promise<boolean>): Promise<void> {
    return withPacker(async (packer) => {
      // All reading happens within one turn of the store, which ends before the first part is
      // sent: a slow listener doesn't keep the file open.
      await this.store.use(async (connection) => {
        const full = since <= 0;
        const version = await versionIn(connection);
        // The log also names goods that were forgotten. They travel without samples, and that is
        // how the other till learns to delete them.
        const changed = await connection.query<{ sku_id: string }>('SELECT sku_id FROM ai_sync_log WHERE version > ?', [since]);
        // Goods taken over from another till have samples here but no entry in the log, so a full
        // export has to look for them in the samples too.
        const taught = full ? await connection.query<{ sku_id: string }>('SELECT DISTINCT sku_id FROM product_features WHERE model = ?', [this.model]) : [];
        // A product that is both logged and taught is sent once.
        const skus = [...new Set([...changed, ...taught].map(({ sku_id }) => sku_id))];
        // The length is read over this connection: `featureDim` would ask for another turn and
        // wait for the one it is in.
        await packer.begin({ model_type: this.model, feature_dim: await this.lengthIn(connection), version, full });
        for (let first = 0; first < skus.length; first += together) await packer.add(await this.goodsIn(connection, skus.slice(first, first + together)));
        await packer.finish();
      });
      // An empty part marks the end of the parcel; a `send` that answers false ends the loop
      // before it.
      for (let part = await packer.next(); part.length && (await send(part)); ) part = await packer.next();
    });
  }

  /**
   * Takes over what another till has learned, from a file of this one, all of it or nothing: whatever it tells of some goods takes the place of what
   * was known of them. Answers these, and the version that this till then has; null where the other's model sees otherwise.
   */
  applySyncPayload(file: string): Promise<{ skus: string[]; version?: number } | null> {
    return withPacker(async (packer) => {
      const { model_type: model = '', feature_dim: theirs = 0, version, count } = await packer.open(fileUrl(file));
      // Has its own turn, finished before `takeAll` asks for the next.
      const own = await this.featureDim();
      // A parcel that names no length, or 0, is judged by its model alone. A length with a
      // fraction is cut: 512.5 counts as 512.
      if (model !== this.model || (theirs > 0 && Math.trunc(theirs) !== own)) {
        debugLog(`❌ [AI同步] 模型不一致：主机=${model}/${theirs} 本机=${this.model}/${own}，拒绝同步`);
        return null;
      }
      const skus: string[] = [];
      const takeAll = (connection: DatabaseConnection): Promise<void> =>
        connection.transaction('learned elsewhere', async (txn) => {
          // An empty batch marks the end. Should a later one fail, the transaction as a whole
          // does, and no codes are answered.
          for (let goods = await packer.take(); goods.length; goods = await packer.take()) {
            await txn.batch(goods.flatMap((each) => this.takenOver(each)));
            skus.push(...goods.map(({ sku }) => sku));
          }
        });
      // Without goods the store is left alone, but the version is still answered.
      if (count) await this.store.use(takeAll);
      return { skus, version };
    });
  }

  private async lengthIn(connection: DatabaseConnection): Promise<number> {
    // The vectors hold floats of four bytes each: 2048 bytes are 512 values. The newest sample
    // speaks for all of this model.
    const [newest] = await connection.query<{ bytes: number }>('SELECT LENGTH(feature_vector) AS bytes FROM product_features WHERE model = ? ORDER BY id DESC LIMIT 1', [this.model]);
    return newest ? newest.bytes / 4 : usualLength(this.model);
  }

  private async goodsIn(connection: DatabaseConnection, skus: readonly string[]): Promise<LearnedGoods[]> {
    // The codes travel as one JSON argument, so the statement stays the same however many there
    // are.
    const among = 'sku_id IN (SELECT value FROM json_each(?))';
    const list = JSON.stringify(skus);
    const samples = await connection.query<{ sku_id: string; product_name: string; feature_vector: Uint8Array }>(`SELECT sku_id, product_name, feature_vector FROM product_features WHERE ${among} AND model = ? ORDER BY id`, [list, this.model]);
    const thresholds = await connection.query<{ sku_id: string; confidence: number }>(`SELECT sku_id, confidence FROM dynamic_threshold WHERE ${among}`, [list]);
    const shapes = await connection.query<{ sku_id: string; area: number; aspect: number }>(`SELECT sku_id, area_ratio AS area, aspect FROM area_aspect_ratio WHERE ${among}`, [list]);
    // Goes by the codes asked for, not by the rows found: goods without any row still get an
    // entry, with an empty name and no samples.
    return skus.map((sku) => {
      const own = samples.filter(({ sku_id }) => sku_id === sku);
      const shape = shapes.find(({ sku_id }) => sku_id === sku);
      return {
        sku,
        name: own[0]?.product_name ?? '',
        samples: own.map(({ feature_vector }) => feature_vector),
        confidence: thresholds.find(({ sku_id }) => sku_id === sku)?.confidence,
        shape: shape && { area: shape.area, aspect: shape.aspect },
      };
    });
  }

  private takenOver({ sku, name, samples, confidence, shape }: LearnedGoods): Statement[] {
    // Deletes come first, since the tables of thresholds and shapes take only one row per code.
    // Samples go whichever model made them.
    const gone = ['product_features', 'dynamic_threshold', 'area_aspect_ratio'].map((table) => ({ sql: `DELETE FROM ${table} WHERE sku_id = ?`, args: [sku] }));
    return [
      ...gone,
      ...samples.map((bytes) => ({ sql: 'INSERT INTO product_features (sku_id, product_name, feature_vector, model) VALUES (?, ?, ?, ?)', args: [sku, name, bytes, this.model] })),
      ...(confidence === undefined ? [] : [{ sql: 'INSERT INTO dynamic_threshold (sku_id, confidence) VALUES (?, ?)', args: [sku, confidence] }]),
      ...(shape ? [{ sql: 'INSERT INTO area_aspect_ratio (sku_id, area_ratio, aspect) VALUES (?, ?, ?)', args: [sku, shape.area, shape.aspect] }] : []),
    ];
  }
}
