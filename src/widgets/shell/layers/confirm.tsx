import { type ReactNode, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from './dialog-frame';
import { pressEnter } from '../keys/dialog-keys';
import { useKeys } from '../keys/keyboard';
import { ask, type DialogOptions, type DialogProps } from './navigator';

interface Question {
  title: string;
  content?: ReactNode;
  icon?: ReactNode;
  /** What the buttons say. */
  yes?: string;
  no?: string;
  /** For what cannot be undone. */
  danger?: boolean;
}

/** Asks whether to go on: `if (await confirm({ title: '删除商品', content: '确定删除？', danger: true })) …` */
export const confirm = async (question: Question, options?: DialogOptions): Promise<boolean> => (await ask(ConfirmDialog, question, { name: 'ConfirmDialog', ...options })) === true;

/** Tells something that must not be missed; answers when it has been read. */
export const notice = (message: Pick<Question, 'title' | 'content' | 'icon'>): Promise<void> => ask(NoticeDialog, message, { name: 'NoticeDialog' });

/** As long as a new dialog takes no tap either: the second half of a double press answers nothing. */
const deafMilliseconds = 300;

/** What cannot be undone is not agreed to in passing: there Enter presses the button that Tab has led to, and no other. */
function useEnter(goOn: () => void, agrees = true): void {
  const [shownAt] = useState(() => performance.now());
  useKeys((event) => event.key === 'Enter' && agrees && (event.timeStamp - shownAt < deafMilliseconds || pressEnter(event, goOn)));
}

function NoticeDialog({ title, content, icon, close }: Question & DialogProps<void>) {
  useEnter(() => close());
  return (
    <DialogFrame title={title} icon={icon} actions={<TouchButton kind="primary" onClick={() => close()}>{S('common.got_it')}</TouchButton>}>
      {content}
    </DialogFrame>
  );
}

function ConfirmDialog({ title, content, icon, yes = S('common.confirm'), no = S('common.cancel'), danger = false, close }: Question & DialogProps<boolean>) {
  useEnter(() => close(true), !danger);
  const actions = (
    <>
      <TouchButton onClick={() => close(false)}>{no}</TouchButton>
      <TouchButton kind={danger ? 'danger' : 'primary'} onClick={() => close(true)}>
        {yes}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} icon={icon} actions={actions}>
      {content}
    </DialogFrame>
  );
}
