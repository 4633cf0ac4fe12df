import { ElectronicPriceTagConfig } from '../../models/electronic-price-tag';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { SealedText } from '../../utils/sealed-text';
import { Turns } from '../../utils/turns';

const key = 'electronic_price_tags';

type Configs = readonly ElectronicPriceTagConfig[];

/** The shelf-label servers of the shop. They are stored sealed, since they hold passwords. */
export class PriceTagServers {
  private readonly turns = new Turns();

  /** Waits for a save that is under way. */
  load(): Promise<Configs> {
    return this.turns.take(async () => configsOf(await readStored()));
  }

  /** Answers the list as it is stored now. What cannot be read stays where it lies. */
  change(edit: (configs: Configs) => Configs): Promise<Configs> {
    return this.turns.take(async () => {
      const stored = await readStored();
      const configs = edit(configsOf(stored));
      await platform.preferences.setString(key, await shared(SealedText).seal(JSON.stringify([...configs, ...stored.filter((entry) => !objectOf(entry))])));
      return configs;
    });
  }
}

const configsOf = (stored: readonly unknown[]): Configs =>
  stored.flatMap((entry) => {
    const json = objectOf(entry);
    return json ? [ElectronicPriceTagConfig.fromJson(json)] : [];
  });

/** An earlier version of the till stored the list in the clear. */
async function readStored(): Promise<unknown[]> {
  const stored = platform.preferences.getString(key);
  if (!stored) return [];
  const list = parseJson(stored.startsWith('[') ? stored : await open(stored));
  return Array.isArray(list) ? list : [];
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
