import { countOnlyHere } from '../../database/only-here';
import { S } from '../../l10n/localization-service';
import { saveSales } from '../../services/cart/sale-service';
import { setAsideDamagedFile } from '../../services/session/local-data';
import { doesServerAnswer } from '../../services/session/login/server-contact';
import { tell } from '../../services/shell/notices';
import { SyncManager } from '../../services/sync/sync-manager';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { confirm } from '../../widgets/shell/layers/confirm';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { OnlyHere } from './clear-data';
import styles from './clear-data.module.css';

/** What doesn't get through until then goes along into the new file, and is sent from there. */
const sendingTime = 30_000;

/**
 * What a damaged file held comes back from the server, where that answers; what can still be read of the rest goes along.
 * The file itself stays for support. Answers whether a new one has taken its place. `isOpen`: the till works with it.
 */
export async function offerNewFile(file: string, { isOpen }: { isOpen: boolean }): Promise<boolean> {
  if (!(await doesServerAnswer())) return false;
  if (isOpen) {
    MessageBar.show(S('login.damaged_sending'), { kind: 'info' });
    await Promise.race([shared(SyncManager).sendAll({ wait: sendingTime }), pause(sendingTime)]);
  }
  const merchantId = /^merchant_(.+)\.db$/.exec(file)?.[1] ?? file;
  const counts = await countOnlyHere(file).catch(() => null);
  const content = (
    <div className={styles.text}>
      <p>{S('login.damaged_text', { file })}</p>
      {(!counts || Object.keys(counts).length > 0) && <OnlyHere title={S('login.damaged_only_here')} open={[{ merchantId, counts }]} />}
    </div>
  );
  if (!(await confirm({ title: S('login.damaged_title'), content, yes: S('login.damaged_yes'), no: S('login.damaged_later') }))) return false;
  try {
    const kept = await setAsideDamagedFile(file);
    await saveSales().catch((error: unknown) => debugLog(`❌ 当前购物车未能写入新数据文件: ${String(error)}`));
    tell(S('login.damaged_kept', { name: kept }), { kind: 'warning', seconds: 30 });
    return true;
  } catch (error) {
    debugLog(`❌ 无法替换已损坏的数据文件 ${file}: ${String(error)}`);
    MessageBar.show(errorText(error), { kind: 'error', seconds: 8 });
    return false;
  }
}
