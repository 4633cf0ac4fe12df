import { Button } from '@mantine/core';
import { S, textOf } from '../../l10n/localization-service';
import { clearLocalData, findOpenBusiness, type OpenBusiness } from '../../services/session/local-data';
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

/** Empties the till of what the server can send again, or of everything. What lies here alone is not cleared in passing. */
export async function clearData(): Promise<void> {
  const depth = await ask(ClearDataDialog, {});
  if (!depth) return;
  try {
    const isServerThere = await doesServerAnswer();
    if (depth === 'data' && !isServerThere) return await notice({ title: S('login.clear_offline_title'), icon: <RedWarning />, content: S('login.clear_offline') });
    const open = await findOpenBusiness();
    if (depth === 'data' && open.length) return await notice({ title: S('login.open_title'), icon: <RedWarning />, content: <LogInFirst open={open} /> });
    if (depth === 'everything' && !(await ask(FullResetDialog, { open, isServerThere }))) return;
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

function FullResetDialog({ open, isServerThere, close }: { open: readonly OpenBusiness[]; isServerThere: boolean } & DialogProps<boolean>) {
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
        {open.length > 0 && (
          <div className={styles.open}>
            <strong>{S('login.open_lost')}</strong>
            <Open open={open} />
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

const LogInFirst = ({ open }: { open: readonly OpenBusiness[] }) => (
  <div className={styles.text}>
    <div className={styles.open}>
      <Open open={open} />
    </div>
    <p>{S('login.open_login_first')}</p>
  </div>
);

const Open = ({ open }: { open: readonly OpenBusiness[] }) => (
  <Lines
    lines={open.flatMap(({ merchantId, counts }) =>
      counts ? Object.entries(counts).map(([kind, count]) => textOf(`login.open_${kind}`, { merchantId, count })) : S('login.open_unreadable', { merchantId }),
    )}
  />
);

const Lines = ({ lines }: { lines: readonly string[] }) => (
  <div>
    {lines.map((line) => (
      <p key={line}>· {line}</p>
    ))}
  </div>
);
