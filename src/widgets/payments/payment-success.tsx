/*
 * Puts a short notice of a successful payment over the screen and takes it away again. The overlay
 * returns a remover, which the tap, the timer and the next notice all share through one variable
 * of the module, so a newer notice replaces an older one.
 */
import { when } from 'mobx';
import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import type { SaleService } from '../../services/cart/sale-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { CheckCircleIcon } from '../shell/icons';
import { Overlay } from '../shell/messages/overlay';
import styles from './payment-dialog.module.css';
import { lookOf } from './payment-look';

const milliseconds = 2000;
/**
 * Not reset when a notice goes, so a remover can be called again after its notice has gone.
 */
let removeLast: (() => void) | undefined;

/** Shown for two seconds, until it is tapped, or until the next customer's first goods are in the cart: keys and scans already belong to that one. */
export function showPaymentSuccess(service: SaleService, method: string, cents: number): void {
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
  // `when` rejects at the timeout; the catch turns that into a normal end, so `remove` runs either
  // way. The cart must be empty before this is called, or the condition holds at once and the
  // notice goes immediately.
  void when(() => !service.isEmpty, { timeout: milliseconds }).catch(() => undefined).then(remove);
}
