import { database } from '../../database/database-helper';
import { ElectronicPriceTagConfig } from '../../models/electronic-price-tag';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { SealedText } from '../../utils/sealed-text';
import { Turns } from '../../utils/turns';

const key = 'electronic_price_tags';

type Configs = readonly ElectronicPriceTagConfig[];

const shopHere = (): string | undefined => database().currentMerchantIdStr ?? undefined;

/** The shelf-label servers of the shop that is logged in: its prices reach no other's labels. They are stored sealed, since they hold passwords. */
export class PriceTagServers {
  private readonly turns = new Turns();

  /** Waits for a save that is under way. */
  load(): Promise<Configs> {
    const shop = shopHere();
    return this.turns.take(async () => configsOf(await readStored(shop), shop));
  }

  /** Answers the list as it is stored now. What cannot be read, and what another shop has, stays where it lies. */
  change(edit: (configs: Configs) => Configs): Promise<Configs> {
    const shop = shopHere();
    return this.turns.take(async () => {
      const stored = await readStored(shop);
      const configs = edit(configsOf(stored, shop));
      await store([...configs.map((config) => ({ ...config, shop })), ...stored.filter((entry) => !isOf(shop)(entry))]);
      return configs;
    });
  }
}

/** Without a shop: whether it belongs to nobody yet. */
const isOf = (shop: string | undefined) => (entry: unknown): entry is JsonObject => {
  const json = objectOf(entry);
  return json !== null && json.shop === shop;
};

const configsOf = (stored: readonly unknown[], shop: string | undefined): Configs => stored.filter(isOf(shop)).map((json) => ElectronicPriceTagConfig.fromJson(json));

const store = async (list: readonly unknown[]): Promise<void> => platform.preferences.setString(key, await shared(SealedText).seal(JSON.stringify(list)));

/** An earlier version of the till stored the list in the clear, and without the shops: such a server belongs to the first that asks. */
async function readStored(shop: string | undefined): Promise<unknown[]> {
  const stored = platform.preferences.getString(key);
  if (!stored) return [];
  const list = parseJson(stored.startsWith('[') ? stored : await open(stored));
  if (!Array.isArray(list)) return [];
  const isNobodys = isOf(undefined);
  if (!list.some(isNobodys)) return list;
  const taken = list.map((entry: unknown) => (isNobodys(entry) ? { ...entry, shop } : entry));
  await store(taken);
  return taken;
}

/** What was sealed with a key that is gone can never be read again: the shop has to enter it anew. */
async function open(sealed: string): Promise<string> {
  try {
    return await shared(SealedText).open(sealed);
  } catch (error) {
    if ((error as Error).name !== 'OperationError') throw error;
    debugLog('❌ 电子价签配置无法解密，需要重新填写');
    return '[]';
  }
}
