/*
 * Puts short coloured cards on the shared overlay and takes them away by timer. The public methods
 * differ only in colour, icon and text and all go through one function. Nothing is kept between
 * calls, so cards shown within three seconds of each other stand together.
 */
import type { ComponentType } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import { CheckCircleIcon, ErrorIcon, type IconProps, InfoIcon, PrinterOffIcon, WarningIcon } from '../icons';
import { Overlay } from './overlay';
import styles from './toast.module.css';

const displayTime = 3000;

function show(message: string, color: string, Icon: ComponentType<IconProps>): void {
  const remove = shared(Overlay).show(
    <div className={styles.card} style={{ background: color }}>
      <Icon size={26} />
      <span>{inOwnWords(message)}</span>
    </div>,
  );
  // The card is not shown as passing, so neither a key nor an opening dialog ends it early; this
  // timer alone does.
  setTimeout(remove, displayTime);
}

/** A coloured card in the top right corner for three seconds. */
export const ToastUtils = {
  info: (message: string): void => show(message, '#1E88E5', InfoIcon),
  success: (message: string): void => show(message, '#43A047', CheckCircleIcon),
  warning: (message: string): void => show(message, '#FB8C00', WarningIcon),
  error: (message: string): void => show(message, '#E53935', ErrorIcon),
  showPrintSuccess: (): void => show(S('shell.printed'), '#43A047', CheckCircleIcon),
  // The default text is looked up at each call, not once when the module loads.
  showPrintFailed: (message = S('shell.not_printed')): void => show(message, '#FB8C00', PrinterOffIcon),
};
