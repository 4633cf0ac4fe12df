import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { shared } from '../../utils/registry';
import { WarningIcon } from '../shell/icons';
import { Overlay } from '../shell/messages/overlay';
import styles from './till-messages.module.css';

type Color = 'green' | 'red' | 'orange' | 'blue' | 'teal';

function show(className: string | undefined, message: string, milliseconds: number, color?: Color): void {
  const remove = shared(Overlay).show(
    <div className={className} data-color={color}>
      {!color && <WarningIcon size={32} />}
      {inOwnWords(message)}
    </div>,
    { inPassing: true },
  );
  setTimeout(remove, milliseconds);
}

/** What a till tells its cashier in passing. None of it takes a tap or a key, and it goes with the next one. */
export const tillMessages = {
  /** A refusal or a failure, in the middle of the screen. */
  error: (message: string): void => show(styles.error, message, 2300),
  info: (message: string): void => show(styles.bar, message, 1000, 'blue'),
  success: (message: string): void => show(styles.bar, message, 2000, 'green'),
  center: (message: string, color: Color): void => show(styles.center, message, 2000, color),
  /** Names the right that the cashier lacks. */
  noPermission: (right: TextKey): void => show(styles.bar, S('rights.missing', { right: S(right) }), 2000, 'orange'),
};
