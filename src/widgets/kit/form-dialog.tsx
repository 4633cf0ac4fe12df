import { observer } from 'mobx-react-lite';
import { type FocusEvent, type ReactNode, useEffect, useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { goToFirst } from '../shell/keys/text-field';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { FieldKeypad } from './field-keypad';
import styles from './form-dialog.module.css';
import { TouchButton } from './touch-button';

interface FormDialogProps {
  title: ReactNode;
  icon?: ReactNode;
  /** With the keypad. */
  width?: number;
  isSaving?: boolean;
  /** While something has still to be chosen. */
  isIncomplete?: boolean;
  /** What cannot be undone: only its button saves, neither Enter nor the keypad. */
  danger?: boolean;
  saveLabel?: string;
  onSave: () => unknown;
  /** Leaves everything as it was. */
  onClose: () => void;
  children: ReactNode;
}

/** A form, and the keypad that types into its figures. It begins with its first value. Nothing in it changes while it is saved, and a refused save leaves the cursor where it was. */
export const FormDialog = observer(function FormDialog({ title, icon, width = 860, isSaving = false, isIncomplete = false, danger, saveLabel = S('common.save'), onSave, onClose, children }: FormDialogProps) {
  const form = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!form.current!.contains(document.activeElement)) goToFirst(() => form.current?.querySelectorAll('input:read-write, textarea'));
  }, []);
  useEffect(() => {
    if (!isSaving && document.activeElement === document.body) field.current?.focus();
  }, [isSaving]);
  const save = (): void => {
    if (!isSaving && !isIncomplete) void onSave();
  };
  const actions = (
    <>
      <TouchButton disabled={isSaving} onClick={onClose}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" busy={isSaving} disabled={isIncomplete} onClick={save}>
        {saveLabel}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} icon={icon} width={width} actions={actions} danger={danger} onConfirm={save} onClose={onClose}>
      <div ref={form} className={styles.form} data-keypad>
        <fieldset className={styles.fields} disabled={isSaving} onFocus={({ target }: FocusEvent<HTMLElement>) => (field.current = target)}>
          {children}
        </fieldset>
        <div className={styles.keypad}>
          <FieldKeypad form={form} onConfirm={danger ? undefined : save} />
        </div>
      </div>
    </DialogFrame>
  );
});

/** Fields beside each other, each as wide as the others. */
export const FormRow = ({ children }: { children: ReactNode }) => <div className={styles.row}>{children}</div>;
