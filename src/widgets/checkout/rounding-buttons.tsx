import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Rounding } from '../../models/sale';
import type { SaleService } from '../../services/cart/sale-service';
import { type StandingRounding, saveStandingRounding, standingRounding } from '../../services/cart/standing-rounding';
import { totalsOf } from '../../services/cart/totals';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { PermissionService } from '../../services/session/permission-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { attemptChange } from '../cart/attempt-change';
import { tillMessages } from '../cart/till-messages';
import styles from './checkout-dialog.module.css';

const modes: readonly { mode: Rounding['mode']; label: TextKey }[] = [
  { mode: 'none', label: 'checkout.full_amount' },
  { mode: 'jiao', label: 'checkout.round_jiao' },
  { mode: 'fen', label: 'checkout.round_fen' },
];

/** Drops the small change of this sale, or, once it is made the shop's choice, of every sale. */
export const RoundingButtons = observer(function RoundingButtons({ service }: { service: SaleService }) {
  const [standing, setStanding] = useState(standingRounding);
  const allowed = shared(PermissionService).canRoundOff;
  const { mode } = service.sale.rounding;

  const keep = (next: StandingRounding) => {
    setStanding(next);
    void saveStandingRounding(next).then(() => service.priceAgain());
  };
  const round = (chosen: Rounding['mode']) => {
    const before = totalsOf({ ...service.sale, rounding: { mode: 'none', by: 'cashier' } }, []).due;
    if (!attemptChange(() => service.change('round', (sale) => ({ ...sale, rounding: { mode: chosen, by: 'cashier' } })))) return;
    const after = service.totals.due;
    if (after < before) void shared(OperationLogService).logRoundOff({ before: Money.centsToYuan(before), after: Money.centsToYuan(after) });
  };
  const toggleStanding = () => {
    if (!standing.enabled) return keep({ enabled: true, mode, cashOnly: false });
    round('none');
    keep({ enabled: false, mode: 'none', cashOnly: false });
  };
  const press = (action: () => void) => () => (allowed ? action() : tillMessages.center('您没有"抹零"权限，请联系店长在商户后台开通', 'orange'));

  return (
    <div className={styles.rounding}>
      <span>{S('checkout.rounding_label')}</span>
      <button type="button" data-allowed={allowed} aria-pressed={standing.enabled} onClick={press(toggleStanding)}>
        {S('checkout.long_term_rounding_btn')}
      </button>
      <button type="button" data-allowed={allowed} aria-pressed={standing.cashOnly} disabled={!standing.enabled} onClick={press(() => keep({ ...standing, cashOnly: !standing.cashOnly }))}>
        仅现金
      </button>
      {modes.map(({ mode: each, label }) => (
        <button
          type="button"
          key={each}
          data-allowed={allowed}
          aria-pressed={mode === each}
          onClick={press(() => {
            round(each);
            if (standing.enabled) keep({ ...standing, mode: each });
          })}
        >
          {S(label)}
        </button>
      ))}
    </div>
  );
});
