/*
 * Sells a member a times card: staff pick a card and a way to pay, then confirm. A single
 * TimesCardSaleState holds the choice, the method, the error and the scan in progress; the tiles
 * and the payment row write to it, and the observer components render again when it changes.
 * Confirming either completes the sale and closes the dialog or leaves it open, and while a scan
 * is in progress the payment scanner takes the place of the whole form.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { TimesCardTemplate } from '../../../models/times-card-template';
import type { TimesCardPurchase } from '../../../services/members/times-cards/purchase-times-card';
import { TimesCardConfigService } from '../../../services/members/times-cards/times-card-config-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { FailureNotice, Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { Wheel } from '../../kit/wheel';
import { ScanPaymentWidget } from '../../payments/scan-payment-widget';
import { CardIcon, CheckIcon, ErrorIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { offerColor } from '../terms/recharge-packages-panel';
import { CardHolder } from './card-holder';
import { TimesCardSaleState } from './times-card-sale-state';
import styles from './times-cards.module.css';

/**
 * The order here is the order of the buttons. The `satisfies` clause makes the compiler ask for a
 * text as soon as a payment method is added to TimesCardPurchase.
 */
const methods = {
  balance: 'times_cards.pay_balance',
  scan: 'times_cards.pay_scan',
  cash: 'times_cards.pay_cash',
  other: 'times_cards.pay_other',
} as const satisfies Record<TimesCardPurchase['method'], TextKey>;

/** Sells a member one of the shop's times cards. Answers true once one is sold. */
export const showTimesCardPurchaseDialog = (member: Member): Promise<true | undefined> => ask(TimesCardPurchaseDialog, { member }, { name: 'TimesCardPurchaseDialog' });

const TimesCardPurchaseDialog = observer(function TimesCardPurchaseDialog({ member, close }: { member: Member } & DialogProps<true>) {
  // Made once for each opening of the dialog and shared with Templates, so a card chosen there
  // brings up the payment row here.
  const [state] = useState(() => new TimesCardSaleState(member));
  const { template, method, error, scanning, isBusy } = state;
  const confirm = async (): Promise<void> => {
    const { template } = state;
    // Only a truthy answer closes the dialog. Otherwise it stays and shows what the state now
    // holds: the error, or the scanner if a scan has begun.
    if (template && (await state.confirm())) close(true);
  };
  const charge = async (code: string): Promise<string | null> => {
    // `scanning` is set here, because the widget that calls this is rendered only while it is.
    const ending = await state.charge(scanning!, code);
    // An ending that is an object carries a refusal, and its text goes back to the scan widget
    // while the dialog stays open.
    if (ending && typeof ending === 'object') return ending.refusal;
    // "done" closes with true; any other text closes with undefined, so the caller does not
    // announce a sale. An empty ending closes nothing.
    if (ending) close(ending === 'done' || undefined);
    return null;
  };
  const title = S('times_cards.buy_title');
  // This return has to stay below useState, since React needs the same hooks in each rendering.
  // Closing the frame or cancelling runs leaveScan and not close, so neither ends the dialog
  // itself. The amount comes from the card being scanned for, turned into cents: 99.5 yuan is
  // 9950.
  if (scanning) {
    return (
      <DialogFrame title={title} icon={<CardIcon size={26} />} width={520} height={620} onClose={state.leaveScan}>
        <ScanPaymentWidget cents={Money.yuanToCents(scanning.salePrice)} charge={charge} onCancel={state.leaveScan} />
      </DialogFrame>
    );
  }
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" disabled={!template} busy={isBusy} onClick={confirm}>
        {S('times_cards.buy')}
      </TouchButton>
    </>
  );
  // The payment row, with the amount due and any error, appears only once a card is chosen; until
  // then the buy button is disabled as well.
  return (
    <DialogFrame title={title} icon={<CardIcon size={26} />} width={860} height={680} actions={actions} onClose={() => close()}>
      <div className={styles.sale}>
        <CardHolder member={member}>
          {S('times_cards.balance')}: <bdi dir="ltr">¥{Money.format(member.balance)}</bdi>
        </CardHolder>
        <Templates state={state} />
        {template && (
          <div className={styles.payment}>
            <span>{S('times_cards.pay_with')}</span>
            {(Object.keys(methods) as (keyof typeof methods)[]).map((name) => (
              <TouchButton key={name} size="small" kind={name === method ? 'primary' : 'plain'} aria-pressed={name === method} onClick={() => state.payWith(name)}>
                {S(methods[name])}
              </TouchButton>
            ))}
            <b>
              {S('times_cards.due')}: <bdi dir="ltr">¥{Money.format(template.salePrice)}</bdi>
            </b>
            {error && (
              <p role="alert">
                <ErrorIcon size={20} />
                {error}
              </p>
            )}
          </div>
        )}
      </div>
    </DialogFrame>
  );
});

/**
 * Reads the cards on offer by itself and writes the choice to the shared state, keeping none of
 * its own.
 */
const Templates = observer(function Templates({ state }: { state: TimesCardSaleState }) {
  const { latest, reload } = useStored(['member_times_card_config'], () => shared(TimesCardConfigService).getActiveTimesCardTemplates());
  const templates = latest.answer;
  // Covers three cases: an empty answer says that nothing is on offer, a failed reading offers a
  // retry, and a reading still under way shows the wheel.
  if (!templates?.length) {
    const nothing = latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={40} />;
    return (
      <div className={styles.nothing}>
        {templates ? (
          <Notice icon={<CardIcon size={44} />} title={S('times_cards.none_on_offer')}>
            {S('times_cards.none_on_offer_hint')}
          </Notice>
        ) : (
          nothing
        )}
      </div>
    );
  }
  return (
    <div className={styles.tiles}>
      {templates.map((template, index) => {
        // Compared by id, because a new reading of the list may bring new objects for the same
        // cards.
        const isChosen = template.id === state.template?.id;
        // The cast is there because React's style type does not know the custom property "--card".
        // The bonus is shown only above zero: 10 uses with 2 extra get a "+2" beside them.
        return (
          <button type="button" key={template.id} className={styles.tile} style={{ '--card': offerColor(index) } as object} aria-pressed={isChosen} onClick={() => state.choose(template)}>
            <b>
              <span>{template.cardName}</span>
              {isChosen && <CheckIcon size={20} />}
            </b>
            <strong>
              {S('member_management.times', { count: template.totalTimes })}
              {template.bonusTimes > 0 && <i dir="ltr">+{template.bonusTimes}</i>}
            </strong>
            <small>{TimesCardTemplate.validityText(template)}</small>
            <footer>
              {S('times_cards.price')} <bdi dir="ltr">¥{Money.short(template.salePrice)}</bdi>
            </footer>
          </button>
        );
      })}
    </div>
  );
});
