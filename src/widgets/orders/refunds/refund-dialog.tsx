/*
 * Lets the user choose what of an order is refunded and hands the choice back as a
 * `RefundDecision`. One `RefundForm` holds the state: the parts of the dialog read from it and
 * write to it, and as MobX observers the components here redraw when what they read changes.
 * `form.plan` supplies the amount, the steps and the reason for a refusal. While a line is edited,
 * its entry replaces the total, the keyboard appears and the split is hidden.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { RefundWish } from '../../../services/orders/refunds/refund-plan';
import type { RefundBasis } from '../../../services/orders/refunds/refund-store';
import type { SoldProduct } from '../../../services/orders/sold-products';
import { Money } from '../../../utils/money';
import { shortNumber } from '../../../utils/real-text';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { CheckCircleIcon, UndoIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import type { DialogProps } from '../../shell/layers/navigator';
import { RefundForm } from './refund-form';
import { RefundLines } from './refund-lines';
import { RefundSteps } from './refund-steps';
import styles from './refund-dialog.module.css';

/**
 * Passed to `close` on confirming. Closing the frame calls `close` without a value, so a caller
 * has to expect that there is no decision.
 */
export interface RefundDecision {
  wish: RefundWish;
  printsSlip: boolean;
}

/**
 * `products` goes to the list of lines; the rest, the `RefundBasis`, goes to the form as a whole.
 */
interface RefundDialogProps extends RefundBasis {
  products: ReadonlyMap<number, SoldProduct>;
}

/** Asks what of an order is refunded, and how. Nothing moves here. */
export const RefundDialog = observer(function RefundDialog({ products, close, ...basis }: RefundDialogProps & DialogProps<RefundDecision>) {
  // The form is made on the first render and kept, so entries survive redraws. Props that change
  // later do not reach it.
  const [form] = useState(() => new RefundForm(basis));
  const confirm = () => {
    // Read at the press, so the plan is judged as it stands then. A refusal shows a message and
    // leaves the dialog open with its entries: `nothing` is a warning, and any other reason is
    // reported as too high an amount.
    const { refusal } = form.plan;
    if (refusal === 'nothing') MessageBar.show(S('refund_dialog.select_refund_items'), { kind: 'warning' });
    else if (refusal) MessageBar.show(S('refund_dialog.amount_exceed_max'), { kind: 'error' });
    else close({ wish: form.wish, printsSlip: form.printsSlip });
  };
  return (
    <DialogFrame title={S('refund_dialog.title')} icon={<UndoIcon size={26} />} width={1080} height={760} onClose={() => close()}>
      <div className={styles.panes}>
        <RefundLines form={form} products={products} />
        <section className={styles.money}>
          <h3>{S('refund_dialog.refund_detail')}</h3>
          <AmountBox form={form} />
          {!form.edited && <Split form={form} />}
          <h3>{S('refund_dialog.refund_method')}</h3>
          <div className={styles.methods}>
            {[false, true].map((inCash) => (
              <TouchButton key={String(inCash)} kind={form.inCash === inCash ? 'primary' : 'plain'} icon={form.inCash === inCash && <CheckCircleIcon size={20} />} aria-pressed={form.inCash === inCash} onClick={() => (form.inCash = inCash)}>
                {S(inCash ? 'refund_dialog.cash_refund' : 'refund_dialog.original_refund')}
              </TouchButton>
            ))}
          </div>
          <label className={styles.slip}>
            <input type="checkbox" checked={form.printsSlip} onChange={() => (form.printsSlip = !form.printsSlip)} />
            {S('refund_dialog.print_refund_receipt')}
          </label>
          <div className={styles.keys}>{form.edited && <NumberKeyboard {...form.keys} onConfirmPressed={form.finishEditing} />}</div>
          <TouchButton kind="danger" size="large" wide onClick={confirm}>
            {S('refund_dialog.confirm')} <span>¥{Money.format(form.plan.amount)}</span>
          </TouchButton>
        </section>
      </div>
    </DialogFrame>
  );
});

const AmountBox = observer(function AmountBox({ form }: { form: RefundForm }) {
  const { edited } = form;
  if (!edited) {
    return (
      <div className={styles.amount}>
        {S('refund_dialog.refund_amount_label')}
        <strong>¥{Money.format(form.plan.amount)}</strong>
      </div>
    );
  }
  // `left` limits a quantity, and `worthOf` limits an amount. With 2.5 kg sold and 0.0316
  // returned, 2.4684 are left, which `shortNumber` shows as 2.468.
  const { item, left } = edited;
  // Kept as text so that a half-typed number looks as it was typed; an emptied entry shows 0
  // instead of a bare ¥.
  const text = form.entry.text || '0';
  const isQuantity = form.editedPart === 'quantity';
  return (
    <div className={styles.amount} data-editing>
      {S(isQuantity ? 'refund_dialog.edit_item_quantity' : 'refund_dialog.edit_item_amount')}
      <strong data-proposed={form.entry.isProposed || undefined}>{isQuantity ? `${text} ${item.unit ?? ''}` : `¥${text}`}</strong>
      <span>
        {item.productName}
        <br />
        {isQuantity ? S('refund_dialog.at_most_weight', { weight: `${shortNumber(left)} ${item.unit ?? ''}` }) : S('refund_dialog.at_most', { amount: Money.format(form.worthOf(edited)) })}
      </span>
      <TouchButton size="small" onClick={form.finishEditing}>
        {S('refund_dialog.finish_editing')}
      </TouchButton>
    </div>
  );
});

/** Where the money goes, as soon as it goes to several places. */
const Split = observer(function Split({ form }: { form: RefundForm }) {
  const { steps } = form.plan;
  const isMixed = form.order.paymentMethod === 'mixed' && !form.inCash;
  // A single step usually tells nothing new. It does for a mixed order that goes back the original
  // way, because there the order alone does not say which of its payments the money returns to.
  if (!steps.length || (steps.length < 2 && !isMixed)) return null;
  return (
    <>
      <h3>{S('refund_dialog.parts')}</h3>
      <RefundSteps steps={steps} />
    </>
  );
});
