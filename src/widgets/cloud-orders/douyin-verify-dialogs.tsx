/*
 * Shows the two windows of redeeming group-buying coupons: one where the cashier picks which of a
 * customer's coupons to use, and one that tells how it went. Both open through ask, and what the
 * first hands to close is the outcome its caller awaits. The choosing window sends the request
 * itself and stays open on a refusal, so that the choice can be changed. The result window sends
 * nothing, and goes away by itself where isAllWell holds. Amounts stay in cents until yuan formats
 * them for display.
 */
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { integer, text } from '../../models/read-json';
import { redeemCoupon } from '../../services/cloud-orders/redeem-coupon';
import type { ChangeOutcome } from '../../services/sync/send-change';
import type { JsonObject } from '../../utils/json';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import { CheckCircleIcon, CheckIcon, ErrorIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import styles from './coupons.module.css';

/**
 * What the choosing window needs to redeem: submit passes the code, the order and the token on
 * unchanged with the certificates, and adds the encrypted codes that were chosen.
 */
interface Choice {
  code: string;
  certificates: readonly JsonObject[];
  orderId: string | null;
  verifyToken: string;
}

interface Result {
  message: string;
  coupons: readonly JsonObject[];
  /** Cents. */
  totalPaid: number;
  /** Lines of the cart. */
  added: number;
  /** What the cashier has to add. */
  byHand: readonly string[];
}

/** Whether nobody has anything left to do, or to tell the customer. */
export const isAllWell = ({ coupons, byHand }: Pick<Result, 'coupons' | 'byHand'>): boolean => !byHand.length && coupons.every(({ success }) => success === true);

/** Milliseconds: where all went well nobody has to close it. */
const shownFor = 2500;

/**
 * An amount that cannot be read counts as 0, so that a missing field cannot turn the running total
 * into NaN.
 */
const cents = (value: unknown): number => integer(value) ?? 0;
const yuan = (value: number): string => Money.centsToYuan(value).toFixed(2);

export const DouyinVerifyDialogs = {
  /** Lets some of a customer's coupons be chosen, and redeems them. Nothing where the cashier leaves it. */
  showMultiSelect: (choice: Choice): Promise<ChangeOutcome | undefined> => ask(MultiCouponDialog, choice, { name: 'MultiCouponDialog', dismissible: false }),
  showResult: (result: Result): Promise<void | undefined> => ask(ResultDialog, result, { name: 'ResultDialog' }),
};

/**
 * The encrypted code identifies a coupon in the choice. Without one it is '', which is kept out of
 * the first choice and makes the coupon's button disabled.
 */
const codeOf = ({ encrypted_code }: JsonObject): string => text(encrypted_code) ?? '';
/**
 * A missing or null status counts as usable, and so do 0 and 1. With status 2 the coupon is still
 * listed, but marked and not to be tapped.
 */
const canVerify = ({ can_verify_status: status }: JsonObject): boolean => status === undefined || status === null || [0, 1].includes(cents(status));

function MultiCouponDialog({ code, certificates, orderId, verifyToken, close }: Choice & DialogProps<ChangeOutcome>) {
  // Starts with each usable coupon chosen, so the usual case takes one tap. The function runs for
  // the first render alone: later renders keep what the cashier has changed.
  const [chosen, choose] = useState(() => certificates.filter(canVerify).map(codeOf).filter(Boolean));
  const [isBusy, setBusy] = useState(false);
  const [fault, setFault] = useState('');
  // Takes a chosen code out or appends a new one, so the codes are in the order of tapping. A
  // former fault no longer fits the new choice and goes.
  const toggle = (one: string): void => {
    choose(chosen.includes(one) ? chosen.filter((other) => other !== one) : [...chosen, one]);
    setFault('');
  };
  const submit = async (): Promise<void> => {
    // The frame's onConfirm leads here as well as the button, so a request under way has to be
    // checked here and not just shown on the button.
    if (isBusy) return;
    if (!chosen.length) return setFault(S('coupons.choose_one'));
    setBusy(true);
    setFault('');
    const outcome = await redeemCoupon(code, { certificates, encryptedCodes: chosen, orderId, verifyToken });
    setBusy(false);
    // A refusal leaves the window and the choice in place for another try. Other outcomes close it
    // and go to the caller, also one that is not done, since the caller is the one who reports it.
    if (outcome.state === 'refused') setFault(outcome.message || S('coupons.failed'));
    else close(outcome);
  };
  // Does nothing while the request runs: closing then would lose its outcome. Otherwise it closes
  // without a value, which the caller takes as nothing chosen.
  const leave = (): void => void (isBusy || close());
  // Adds up the pay amounts of the chosen coupons in cents: 990 and 1500 make 2490, shown as
  // 24.90. Adding whole cents avoids the rounding errors of fractions.
  const total = certificates.reduce((sum, each) => sum + (chosen.includes(codeOf(each)) ? cents(each.pay_amount) : 0), 0);
  const actions = (
    <>
      <span className={styles.sum}>
        <b>{S('coupons.chosen', { count: chosen.length })}</b>
        {S('coupons.total', { amount: yuan(total) })}
      </span>
      <TouchButton disabled={isBusy} onClick={leave}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="go" busy={isBusy} onClick={submit}>
        {S('coupons.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('coupons.title')} width={620} actions={actions} enterAfter={500} onClose={leave} onConfirm={() => void submit()}>
      <p className={styles.hint}>{S('coupons.choose_hint', { count: certificates.length })}</p>
      <div className={styles.coupons}>
        {certificates.map((certificate, index) => {
          // An original amount that is 0 or missing gives 0 here, and then no struck-out price is
          // shown.
          const [own, mayBeUsed, was] = [codeOf(certificate), canVerify(certificate), cents(certificate.original_amount)];
          const isChosen = chosen.includes(own);
          return (
            <button type="button" key={own || index} className={styles.coupon} aria-pressed={isChosen} disabled={isBusy || !mayBeUsed || !own} onClick={() => toggle(own)}>
              <i>{isChosen && <CheckIcon size={20} />}</i>
              <span>
                <b>{text(certificate.sku_title) || S('coupons.coupon')}</b>
                {text(certificate.origin_code) && <small>{S('coupons.code', { code: text(certificate.origin_code)! })}</small>}
                {!mayBeUsed && <small className={styles.warning}>{S('coupons.not_now')}</small>}
              </span>
              <span className={styles.price}>
                <b dir="ltr">¥{yuan(cents(certificate.pay_amount))}</b>
                {was !== 0 && <s>{S('coupons.original', { amount: yuan(was) })}</s>}
              </span>
            </button>
          );
        })}
      </div>
      {fault && (
        <p className={styles.fault} role="alert">
          <ErrorIcon size={20} />
          {fault}
        </p>
      )}
    </DialogFrame>
  );
}

/**
 * Coupons that failed are listed beside those that succeeded, each with its own message, and goods
 * to add by hand come before them.
 */
function ResultDialog({ message, coupons, totalPaid, added, byHand, close }: Result & DialogProps<void>) {
  const closesItself = isAllWell({ coupons, byHand });
  useEffect(() => {
    // With a failed coupon or goods to add by hand no timer is set, so the window waits for the
    // cashier.
    if (!closesItself) return undefined;
    const timer = setTimeout(() => close(), shownFor);
    // Closing by hand before the time is up removes the timer, which would otherwise call close
    // once more for a window that is gone.
    return () => clearTimeout(timer);
  }, [closesItself, close]);
  const actions = (
    <TouchButton kind="primary" wide onClick={() => close()}>
      {S('coupons.got_it')}
    </TouchButton>
  );
  return (
    <DialogFrame title={S('coupons.title')} width={520} actions={actions} onConfirm={() => close()}>
      <div className={styles.result}>
        <CheckCircleIcon size={56} />
        <b>{message}</b>
        {totalPaid > 0 && <span>{S('coupons.amount_paid', { amount: yuan(totalPaid) })}</span>}
        {added > 0 && <em>{S('coupons.added', { count: added })}</em>}
      </div>
      {byHand.length > 0 && (
        <div className={styles.byHand}>
          <b>{S('coupons.add_by_hand')}</b>
          <p>{byHand.map((name) => `· ${name}`).join('\n')}</p>
          <small>{S('coupons.add_by_hand_hint')}</small>
        </div>
      )}
      {coupons.map((coupon) => (
        <div key={text(coupon.origin_code) ?? text(coupon.sku_title)} className={styles.row} data-failed={coupon.success !== true || undefined}>
          {coupon.success === true ? <CheckIcon size={20} /> : <ErrorIcon size={20} />}
          <span>
            <b>{text(coupon.sku_title) || S('coupons.coupon')}</b>
            <small>{[text(coupon.origin_code), text(coupon.message)].filter(Boolean).join('  ')}</small>
          </span>
          <b dir="ltr">¥{yuan(cents(coupon.pay_amount))}</b>
        </div>
      ))}
    </DialogFrame>
  );
}
