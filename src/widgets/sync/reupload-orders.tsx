import { Checkbox, Progress } from '@mantine/core';
import dayjs from 'dayjs';
import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type OrderRange, OrderService, type ReuploadResult } from '../../services/orders/order-service';
import { SyncManager, type SyncRefusal } from '../../services/sync/sync-manager';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Wheel } from '../kit/wheel';
import { DayPicker } from '../kit/day-picker';
import { CenteredToast } from '../shell/messages/centered-toast';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { CheckCircleIcon, UpdateIcon, WarningIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import { ask, type DialogProps, navigator } from '../shell/layers/navigator';
import styles from './reupload-orders.module.css';

const refusals: Readonly<Record<SyncRefusal, string>> = { busy: '另一项同步仍在进行，请稍后重试', offline: '网络离线，无法补传', 'no-merchant': '无法获取商户ID，请重新登录' };

class ReuploadProgress {
  done = 0;
  total = 0;
  current = '';

  constructor() {
    makeAutoObservable(this);
  }

  show(done: number, total: number, current: string): void {
    Object.assign(this, { done, total, current });
  }
}

/** Lets the cashier send the orders of some days again, where the server has fewer of them than the till. */
export async function reuploadOrders(): Promise<void> {
  const range = await ask(RangeDialog, {});
  if (!range) return;
  const progress = new ReuploadProgress();
  const dialog = navigator().openDialog(ProgressDialog, { progress }, { dismissible: false });
  const result = await send(range, progress).finally(() => dialog.close());
  if (result.error) MessageBar.show(`补传出错：${result.error}`, { kind: 'error' });
  else if (!result.total) CenteredToast.show('所选范围内没有需要补传的订单');
  else await ask(ResultDialog, { result });
}

async function send(range: OrderRange, progress: ReuploadProgress): Promise<ReuploadResult> {
  const failed = (error: string): ReuploadResult => ({ total: 0, success: 0, duplicate: 0, failed: 0, failed_orders: [], error });
  try {
    const work = shared(SyncManager).exclusive('orders', (run) => new OrderService().reuploadOrdersByDateRange(run, range, (...step) => progress.show(...step)));
    const outcome = await work;
    return 'refusal' in outcome ? failed(refusals[outcome.refusal]) : outcome.result;
  } catch (error) {
    return failed(errorText(error));
  }
}

function RangeDialog({ close }: DialogProps<OrderRange>) {
  const [start, setStart] = useState(() => new Date());
  const [end, setEnd] = useState(() => new Date());
  const [onlyUnsynced, setOnlyUnsynced] = useState(false);
  const begin = (): void => close({ start: dayjs(start).startOf('day').toDate(), end: dayjs(end).endOf('day').toDate(), onlyUnsynced });
  const actions = (
    <>
      <TouchButton onClick={() => close()}>取消</TouchButton>
      <TouchButton kind="primary" onClick={begin}>开始补传</TouchButton>
    </>
  );
  const look = { valueFormat: 'YYYY-MM-DD', minDate: '2023-01-01', w: '100%' };
  return (
    <DialogFrame title="补传订单" icon={<UpdateIcon size={28} />} width={520} actions={actions}>
      <p className={styles.text}>将所选日期范围的本地订单重新上传到云端。云端按订单号去重，已存在的订单自动跳过，不会产生重复数据。</p>
      <p className={styles.note}>默认补传全部订单。若本地和云端订单数对不上（如本地100单云端只有50单），请保持默认设置。</p>
      <div className={styles.dates}>
        <DayPicker label="开始：" value={start} onPick={setStart} {...look} />
        <DayPicker label="结束：" value={end} onPick={setEnd} {...look} />
      </div>
      <Checkbox
        size="lg"
        checked={onlyUnsynced}
        onChange={(event) => setOnlyUnsynced(event.currentTarget.checked)}
        label={'仅重传本地标记为"未同步"的订单'}
        description={onlyUnsynced ? '⚠️ 可能漏掉"本地误标为已同步但云端实际缺失"的订单' : '推荐：全部重传，云端自动跳过已存在的'}
      />
    </DialogFrame>
  );
}

const ProgressDialog = observer(function ProgressDialog({ progress: { done, total, current } }: { progress: ReuploadProgress } & DialogProps<void>) {
  return (
    <DialogFrame title="正在补传订单" icon={<Wheel size={24} />} width={420}>
      <p>{total ? `进度：${done} / ${total}` : '正在查询待补传订单...'}</p>
      <Progress value={total ? (done / total) * 100 : 100} animated={!total} size="lg" />
      {current && <p className={styles.current}>当前：{current}</p>}
    </DialogFrame>
  );
});

function ResultDialog({ result: { total, success, duplicate, failed, failed_orders: failures }, close }: { result: ReuploadResult } & DialogProps<void>) {
  const rows = [
    ['扫描总数', total, 'gray'],
    ['补传成功（云端新增）', success, 'green'],
    ['重复跳过（云端已有）', duplicate, 'blue'],
    ['失败', failed, 'red'],
  ] as const;
  const icon = failed ? <WarningIcon size={28} /> : <CheckCircleIcon size={28} />;
  return (
    <DialogFrame title={failed ? '补传部分完成' : '补传完成'} icon={icon} width={460} actions={<TouchButton kind="primary" onClick={() => close()}>知道了</TouchButton>}>
      <p className={styles.note}>
        共扫描 {total} 条订单：补传 {success} 条，重复跳过 {duplicate} 条{failed > 0 && `，失败 ${failed} 条`}
      </p>
      {rows.map(([label, count, color]) => (
        <div key={label} className={styles.row}>
          {label}
          <strong style={{ color: `var(--mantine-color-${color}-7)` }}>{count}</strong>
        </div>
      ))}
      {failures.length > 0 && (
        <>
          <h3 className={styles.heading}>失败明细（前10条）</h3>
          <div className={styles.failures}>
            {failures.slice(0, 10).map(({ order_no: orderNo, error }) => (
              <div key={orderNo}>{`${orderNo}  ${error}`}</div>
            ))}
          </div>
        </>
      )}
    </DialogFrame>
  );
}
