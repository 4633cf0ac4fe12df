import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from './dialog-frame';
import { ask, type DialogOptions, type DialogProps } from './navigator';

interface Question {
  title: string;
  content?: ReactNode;
  icon?: ReactNode;
  /** What the buttons say; null where there is no refusing. */
  yes?: string;
  no?: string | null;
  /** For what cannot be undone. */
  danger?: boolean;
}

/**
 * Asks whether to go on: `if (await confirm({ title: '删除商品', content: '确定删除？', danger: true })) …` Undefined where
 * nobody has answered: the question was dismissed, or the till locked.
 */
export const confirm = (question: Question, options?: DialogOptions): Promise<boolean | undefined> => ask(ConfirmDialog, question, { name: 'ConfirmDialog', ...options });

interface Message extends Pick<Question, 'title' | 'content' | 'icon'> {
  /** Takes a code that is scanned in front of it, and closes it. Without this a code is refused. */
  scans?: (code: string) => void;
}

/** Tells something that must not be missed; answers when it has been read. */
export const notice = (message: Message): Promise<void> => ask(NoticeDialog, message, { name: 'NoticeDialog' });

/** Milliseconds: it may come uncalled, just as somebody ends a number with Enter. */
const readingTime = 300;

function NoticeDialog({ title, content, icon, scans, close }: Message & DialogProps<void>) {
  const takeScan = (code: string): void => {
    close();
    scans?.(code);
  };
  const actions = (
    <TouchButton kind="primary" onClick={() => close()}>
      {S('common.got_it')}
    </TouchButton>
  );
  return (
    <DialogFrame title={title} icon={icon} actions={actions} onConfirm={() => close()} enterAfter={readingTime} scans={scans && takeScan}>
      {content}
    </DialogFrame>
  );
}

function ConfirmDialog({ title, content, icon, yes = S('common.confirm'), no = S('common.cancel'), danger = false, close }: Question & DialogProps<boolean>) {
  const actions = (
    <>
      {no !== null && <TouchButton onClick={() => close(false)}>{no}</TouchButton>}
      <TouchButton kind={danger ? 'danger' : 'primary'} onClick={() => close(true)}>
        {yes}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} icon={icon} actions={actions} onConfirm={() => close(true)} danger={danger} enterAfter={readingTime}>
      {content}
    </DialogFrame>
  );
}
