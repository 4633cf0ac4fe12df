import { Button } from '@mantine/core';
import { S } from '../../l10n/localization-service';
import { clearLocalData, findUnsentData, type UnsentData } from '../../services/session/local-data';
import { doesServerAnswer } from '../../services/session/login/server-contact';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { notice } from '../../widgets/shell/layers/confirm';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { BroomIcon, WarningIcon } from '../../widgets/shell/icons';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './clear-data.module.css';

type Depth = 'data' | 'everything';

/** Empties the till of what the server can send again, or of everything. What the server has not got is not cleared in passing. */
export async function clearData(): Promise<void> {
  const depth = await ask(ClearDataDialog, {});
  if (!depth) return;
  try {
    const isServerThere = await doesServerAnswer();
    if (depth === 'data' && !isServerThere) return await notice({ title: S('login.clear_offline_title'), icon: <RedWarning />, content: S('login.clear_offline') });
    const unsent = await findUnsentData();
    if (depth === 'data' && unsent.length) return await notice({ title: S('login.unsent_title'), icon: <RedWarning />, content: <LogInFirst unsent={unsent} /> });
    if (depth === 'everything' && !(await ask(FullResetDialog, { unsent, isServerThere }))) return;
    await clearLocalData({ keepSettings: depth === 'data' });
    MessageBar.show(depth === 'data' ? '缓存已清除（设置已保留），请重新登录' : '已彻底重置，请重新登录并重新配置设备', { kind: 'success' });
  } catch (error) {
    debugLog(`❌ 清除缓存失败: ${String(error)}`);
    MessageBar.show(`清除缓存失败: ${errorText(error)}`, { kind: 'error' });
  }
}

function ClearDataDialog({ close }: DialogProps<Depth>) {
  const actions = (
    <>
      <Button variant="default" onClick={() => close()}>
        取消
      </Button>
      <Button variant="subtle" color="red" size="md" h={50} onClick={() => close('everything')}>
        彻底重置…
      </Button>
      <Button color="orange" onClick={() => close('data')}>
        确认清除
      </Button>
    </>
  );
  return (
    <DialogFrame title="清除缓存" icon={<BroomIcon size={28} />} width={520} actions={actions}>
      <div className={styles.text}>
        <p>将清除登录信息和本地业务数据（商品、会员、订单等），这些数据重新登录后会从服务器同步回来。</p>
        <strong>以下设置会保留：</strong>
        <Lines lines={['打印机设置', '摄像头、电子秤、客显等硬件设置', '小票 / 标签模板']} />
        <small>提示：如果登录时提示「服务器返回的数据格式不正确」，那是服务器的问题，清除缓存没有用，请直接联系客服。</small>
      </div>
    </DialogFrame>
  );
}

function FullResetDialog({ unsent, isServerThere, close }: { unsent: readonly UnsentData[]; isServerThere: boolean } & DialogProps<boolean>) {
  const actions = (
    <>
      <Button variant="subtle" color="red" onClick={() => close(true)}>
        我确认，彻底重置
      </Button>
      <Button onClick={() => close(false)}>取消</Button>
    </>
  );
  return (
    <DialogFrame title="彻底重置" icon={<RedWarning />} width={520} actions={actions}>
      <div className={styles.text}>
        {unsent.length > 0 && (
          <div className={styles.unsent}>
            <strong>{S('login.unsent_lost')}</strong>
            <Unsent unsent={unsent} />
          </div>
        )}
        {!isServerThere && <strong className={styles.danger}>{S('login.clear_offline')}</strong>}
        <p>除了上一步的内容，还会清除：</p>
        <Lines lines={['AI 已学习的商品特征（无法恢复，只能重新学）', '全部打印机设置', '摄像头位置、电子秤、客显等硬件设置', '小票 / 标签模板']} />
        <p className={styles.danger}>这些都要在现场重新配置，AI 学习的特征找不回来。只有在设备要转给别家、或者技术人员明确要求时才用。</p>
      </div>
    </DialogFrame>
  );
}

const RedWarning = () => (
  <span className={styles.danger}>
    <WarningIcon size={28} />
  </span>
);

const LogInFirst = ({ unsent }: { unsent: readonly UnsentData[] }) => (
  <div className={styles.text}>
    <div className={styles.unsent}>
      <Unsent unsent={unsent} />
    </div>
    <p>{S('login.unsent_login_first')}</p>
  </div>
);

const Unsent = ({ unsent }: { unsent: readonly UnsentData[] }) => (
  <Lines lines={unsent.map(({ merchantId, count }) => (count === null ? S('login.unsent_unreadable', { merchantId }) : S('login.unsent_count', { merchantId, count })))} />
);

const Lines = ({ lines }: { lines: readonly string[] }) => (
  <div>
    {lines.map((line) => (
      <p key={line}>· {line}</p>
    ))}
  </div>
);
