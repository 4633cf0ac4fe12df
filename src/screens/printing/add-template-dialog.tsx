import { useState } from 'react';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import styles from './element-row.module.css';

/** Answers the name of a new template. */
export function AddTemplateDialog({ close }: DialogProps<string>) {
  const [name, setName] = useState('');
  const actions = (
    <>
      <TouchButton onClick={() => close()}>取消</TouchButton>
      <TouchButton kind="primary" onClick={() => close(name)}>
        确定
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title="添加自定义模板" actions={actions} onConfirm={() => close(name)}>
      <label className={styles.named} ref={allowSystemKeyboard}>
        模板名称
        <input autoFocus className={styles.text} value={name} placeholder="请输入模板名称" onChange={({ target }) => setName(target.value)} />
      </label>
    </DialogFrame>
  );
}
