import type { ReactNode } from 'react';
import type { DialogProps } from '../shell/layers/navigator';
import { AnswerButtons, TillDialog } from './till-dialog';

interface AnswerDialogProps {
  title: string;
  content: ReactNode;
  /** What the confirming key does. */
  confirm?: string;
  danger?: boolean;
}

/** Asks whether to go on. Where that cannot be undone the keypad's Enter, which ends numbers all day, does not agree. */
export function AnswerDialog({ title, content, confirm, danger = false, close }: AnswerDialogProps & DialogProps<boolean>) {
  const confirmByKey = ({ code }: KeyboardEvent): void => {
    if (!danger || code !== 'NumpadEnter') close(true);
  };
  return (
    <TillDialog title={title} width={420} actions={<AnswerButtons onCancel={() => close(false)} onConfirm={() => close(true)} confirm={confirm} danger={danger} />} onConfirm={confirmByKey}>
      {content}
    </TillDialog>
  );
}
