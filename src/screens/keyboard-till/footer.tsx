/*
 * Shows the code typed so far and three boxes: the member or else the change, what was saved, and
 * what is due. It only reads from the till state and its sale service; the boxes that can be
 * tapped hand the state on to the member, savings or checkout actions. As member and change share
 * one place, the change appears only when the state has no member.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { isOpen } from '../../services/payments/open-payments';
import { Money } from '../../utils/money';
import type { KeyboardTillState } from './keyboard-till-state';
import { showMember } from './member-actions';
import { openCheckout } from './open-checkout';
import styles from './keyboard-pos-screen.module.css';
import { savingsOf, totalOf } from './savings';
import { showSavings, told } from './till-actions';

/** What is typed or scanned, and what the sale comes to. */
export const Footer = observer(function Footer({ state }: { state: KeyboardTillState }) {
  // This member can be the one who paid last, after the sale itself has none. The hint about
  // clearing is therefore tied to sale.member and not to this value.
  const { service, scan, member } = state;
  // The payments choose the small text in the due box: none gives no text, one that is still open
  // gives "paying", and otherwise the paid amount is shown. While the service is empty, a tap on
  // that box does nothing.
  const { totals, sale, payments } = service;
  // Decides about the button as well as its figure: at 0 or below the box is marked with data-none
  // and a tap on it has no effect.
  const saved = totalOf(savingsOf(sale, totals));
  return (
    <footer className={styles.footer}>
      <div className={styles.code}>
        <span>{S('keyboard.code')}</span>
        {/* Not a text field: no input method takes a letter from it, and no tap the cursor. */}
        <bdi dir="ltr" role="status">
          {scan.text}
        </bdi>
      </div>
      <div className={styles.boxes}>
        {member ? (
          <button type="button" className={styles.member} onClick={() => void told(() => showMember(state))}>
            <b>{nameOf(member)}</b>
            <span>
              {S('keyboard.balance')}: <em>¥{Money.format(member.balance)}</em>
            </span>
            <span>
              {S('keyboard.points')}: <em data-points>{Math.trunc(member.points)}</em>
            </span>
            {sale.member && <small>{S('keyboard.clear_hint')}</small>}
          </button>
        ) : (
          <div className={styles.change}>
            <span>{S('keyboard.change')}</span>
            <b>¥{Money.display(state.change)}</b>
          </div>
        )}
        <button type="button" className={styles.saved} data-none={saved <= 0 || undefined} onClick={() => void (saved > 0 && showSavings(state))}>
          <span>{S('keyboard.saved')}</span>
          <b dir="ltr">-¥{Money.display(saved)}</b>
        </button>
        <button type="button" className={styles.due} onClick={() => void (!service.isEmpty && told(() => openCheckout(state)))}>
          <span>
            {S('keyboard.due')}
            {payments.length > 0 && <small>{payments.some(isOpen) ? S('keyboard.paying') : <>{S('keyboard.paid')} <bdi dir="ltr">¥{Money.display(totals.paid)}</bdi></>}</small>}
          </span>
          <b>¥{Money.display(totals.due)}</b>
        </button>
      </div>
    </footer>
  );
});

/**
 * Goes on to the next field when one is empty, not only when it is missing, which is why this uses
 * || and not ??. A member with a phone but no name is shown by the phone.
 */
const nameOf = ({ name, phone, memberNo }: Member): string => name || phone || memberNo || S('keyboard.member');
