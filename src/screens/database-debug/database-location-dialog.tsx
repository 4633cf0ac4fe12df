import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './database-debug-screen.module.css';

export function DatabaseLocationDialog({ path, close }: { path: string } & DialogProps<void>) {
  const copy = async (): Promise<void> => {
    await globalThis.navigator.clipboard.writeText(path);
    MessageBar.show('数据库路径已复制到剪贴板');
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>关闭</TouchButton>
      <TouchButton kind="primary" onClick={() => void copy()}>复制路径</TouchButton>
    </>
  );
  return (
    <DialogFrame title="数据库位置" width={640} actions={actions}>
      <strong>数据库文件路径：</strong>
      <pre className={styles.path}>{path}</pre>
      <strong>数据库文件夹：</strong>
      <pre className={styles.path}>{path.replace(/[/\\][^/\\]*$/, '')}</pre>
      <small className={styles.hint}>{'你可以使用以下工具打开数据库：\n1. DB Browser for SQLite\n2. SQLiteStudio\n3. DBeaver'}</small>
    </DialogFrame>
  );
}
