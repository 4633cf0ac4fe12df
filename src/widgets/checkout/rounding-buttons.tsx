/*
 * Shows the rounding choices at checkout and applies the pressed one to the sale. The pressed mode
 * comes from the standing choice while that is enabled, otherwise from the sale itself. A new mode
 * goes to the sale first and, with the standing choice enabled, is then saved as the standing mode
 * too.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Rounding } from '../../models/sale';
import { roundOrder } from '../../services/cart/order-amount';
import type { SaleService } from '../../services/cart/sale-service';
import { saveStandingRounding, standingRounding } from '../../services/cart/standing-rounding';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { attemptChange } from '../cart/attempt-change';
import { tillMessages } from '../cart/till-messages';
import styles from './checkout-parts.module.css';

const modes: readonly { mode: Rounding['mode']; label: TextKey }[] = [
  { mode: 'none', label: 'checkout.full_amount' },
  { mode: 'jiao', label: 'checkout.round_jiao' },
  { mode: 'fen', label: 'checkout.round_fen' },
];

/** Drops the small change of this sale, or, once it is made the shop's choice, of every sale. */
export const RoundingButtons = observer(function RoundingButtons({ service }: { service: SaleService }) {
  const standing = standingRounding();
  const allowed = shared(PermissionService).canRoundOff;
  // With standing enabled at 'jiao' and the sale itself at 'none', 'jiao' is the button shown as
  // pressed.
  const { mode } = standing.enabled ? standing : service.sale.rounding;

  const round = (chosen: Rounding['mode']) => attemptChange(() => roundOrder(service, chosen));
  const choose = (chosen: Rounding['mode']) => {
    round(chosen);
    if (standing.enabled) void saveStandingRounding({ ...standing, mode: chosen });
  };
  const toggleStanding = () => {
    if (standing.enabled) round('none');
    // Stores the mode of this render: switched on while the sale is at 'fen', it saves 'fen' with
    // cashOnly off.
    void saveStandingRounding({ enabled: !standing.enabled, mode, cashOnly: false });
  };
  // Pricing waits for the save to resolve; a rejected save leaves the sale as it is priced.
  const toggleCashOnly = () => void saveStandingRounding({ ...standing, cashOnly: !standing.cashOnly }).then(() => service.priceAgain());
  // Without the right the button still takes the press, but answers with a message naming that
  // right instead of running the action.
  const press = (action: () => void) => () => (allowed ? action() : tillMessages.center(S('rights.ask_manager', { right: S('rights.round') }), 'orange'));

  return (
    <div className={styles.rounding}>
      <span>{S('checkout.rounding_label')}</span>
      <button type="button" data-allowed={allowed} aria-pressed={standing.enabled} onClick={press(toggleStanding)}>
        {S('checkout.long_term_rounding_btn')}
      </button>
      <button type="button" data-allowed={allowed} aria-pressed={standing.cashOnly} disabled={!standing.enabled} onClick={press(toggleCashOnly)}>
        {S('checkout.cash_only')}
      </button>
      {modes.map(({ mode: each, label }) => (
        <button type="button" key={each} data-allowed={allowed} aria-pressed={mode === each} onClick={press(() => choose(each))}>
          {S(label)}
        </button>
      ))}
    </div>
  );
});
