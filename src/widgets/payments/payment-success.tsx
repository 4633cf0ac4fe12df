import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { CheckCircleIcon } from '../shell/icons';
import { Overlay } from '../shell/messages/overlay';
import styles from './payment-dialog.module.css';
import { lookOf } from './payment-look';

const milliseconds = 2000;
let removeLast: (() => void) | undefined;

/** Shown for two seconds, or until it is tapped; keys and scans already belong to the next customer. */
export function showPaymentSuccess(method: string, cents: number): void {
  removeLast?.();
  const { color, Icon } = lookOf(method);
  const remove = shared(Overlay).show(
    <div className={styles.backdrop} onClick={() => remove()}>
      <section className={styles.card} style={{ '--channel': color } as object}>
        <span className={styles.sign} style={{ '--channel': 'var(--success)' } as object}>
          <CheckCircleIcon size={56} />
        </span>
        <h2>{S('payments.paid')}</h2>
        <b className={styles.amount}>¥{Money.display(cents)}</b>
        <span className={styles.pill}>
          <Icon size={24} />
          {paymentName(method)}
        </span>
      </section>
    </div>,
  );
  removeLast = remove;
  setTimeout(remove, milliseconds);
}
