import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { Segments } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { type ChoiceKind, findOrAddChoice } from '../../../services/products/product-choices';
import fields from '../../kit/fields.module.css';
import styles from './product-quick-add-dialog.module.css';

const usualSortOrder = 1000;

type Status = '显示' | '隐藏';
const statuses = (['显示', '隐藏'] as const).map((value) => ({ value, label: value }));

interface Look {
  /** What is added. */
  noun: string;
  hint: string;
  hasStatus: boolean;
  isSorted: boolean;
}

const looks: Readonly<Record<ChoiceKind, Look>> = {
  unit: { noun: '单位', hint: '请输入单位名称（如：斤、公斤、个）', hasStatus: false, isSorted: true },
  category: { noun: '分类', hint: '请输入分类名称', hasStatus: true, isSorted: true },
  supplier: { noun: '供应商', hint: '请输入供应商名称', hasStatus: true, isSorted: false },
};

/** Adds what is missing without leaving the product. Answers the new name. */
export const quickAdd = (kind: ChoiceKind): Promise<string | undefined> => ask(QuickAddDialog, { kind }, { dismissible: false, name: 'QuickAddDialog' });

function QuickAddDialog({ kind, close }: { kind: ChoiceKind } & DialogProps<string>) {
  const { noun, hint, hasStatus, isSorted } = looks[kind];
  const [text, setText] = useState('');
  const [status, setStatus] = useState<Status>('显示');
  const [sorting, setSorting] = useState(String(usualSortOrder));

  const save = async (): Promise<void> => {
    const name = text.trim();
    if (!name) return CenteredToast.error('请输入名称');
    try {
      const { isNew } = await findOrAddChoice(kind, { name, isShown: status === '显示', sortOrder: sorting ? Number(sorting) : usualSortOrder });
      if (!isNew) return CenteredToast.error(`${noun}"${name}"已存在`);
      CenteredToast.success(`${noun}"${name}"添加成功`);
      close(name);
    } catch (error) {
      debugLog(`❌ 新增${noun}失败: ${String(error)}`);
      CenteredToast.error('添加失败，请稍后重试');
    }
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={save}>
        确定
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`新增${noun}`} width={520} actions={actions} onClose={() => close()}>
      <div className={styles.rows}>
        <label>
          {noun}名称
          <input className={fields.box} ref={allowSystemKeyboard} autoFocus value={text} placeholder={hint} onChange={({ target }) => setText(target.value)} />
        </label>
        {hasStatus && (
          <div>
            状态
            <Segments choices={statuses} value={status} onChange={setStatus} label="状态" />
          </div>
        )}
        {isSorted && (
          <label>
            排序
            <input className={fields.box} value={sorting} onChange={({ target }) => setSorting(target.value.replace(/\D/g, ''))} />
          </label>
        )}
      </div>
    </DialogFrame>
  );
}
