/*
 * Lists each saving with its amount and closes with the total. It calculates nothing: savings and
 * total are both handed in, and the button and the confirm key end it alike without an answer.
 */
import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './savings-dialog.module.css';
import { TillDialog } from './till-dialog';

interface SavingsDialogProps {
  /**
   * Amounts are in cents and expected to be positive, as the minus sign is written in front of
   * them. The value of by reaches the row as data-by, for the stylesheet.
   */
  savings: readonly { id: string | number; label: string; cents: number; by: 'member' | 'activity' | 'hand' }[];
  /**
   * Shown as given, so the caller has to keep it equal to the sum of the rows.
   */
  total: number;
}

/** What the customer saves, and by what. */
export function SavingsDialog({ savings, total, close }: SavingsDialogProps & DialogProps<void>) {
  const end = () => close();
  return (
    <TillDialog title={S('keyboard.savings')} width={440} actions={<TouchButton kind="go" onClick={end}>{S('common.ok')}</TouchButton>} onConfirm={end}>
      <dl className={styles.savings}>
        {savings.map(({ id, label, cents, by }) => (
          <div key={id} data-by={by}>
            <dt>{label}</dt>
            <dd dir="ltr">-¥{Money.display(cents)}</dd>
          </div>
        ))}
        <div className={styles.total}>
          <dt>{S('keyboard.saving.total')}</dt>
          <dd dir="ltr">-¥{Money.display(total)}</dd>
        </div>
      </dl>
    </TillDialog>
  );
}
