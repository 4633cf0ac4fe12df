/*
 * Takes a payment code and passes it to the caller's `charge`, showing the wait and then any
 * failure. Codes arrive by three ways: as a scan from the keyboard layer, as input in the field
 * that comes at a scanner's pace, or by Enter or the button. All of them end in `submit`, which
 * lets one charge run at a time. Success is not shown here; the caller acts on it within `charge`.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { isMemberPayCode, walletOf } from '../../services/cart/scanned-code';
import { UnifiedPaymentService } from '../../services/payments/unified-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { handPause } from '../shell/keys/key-pace';
import { KeyboardRouter, useLayerRules } from '../shell/keys/keyboard';
import { ScanIcon } from './payment-look';
import styles from './scan-payment-widget.module.css';

/** Milliseconds between two keys of a scanner, at the most. */
const scannerGap = 150;

/**
 * Tells a complete code from a part of one, which decides both about joining pieces and about
 * charging without Enter.
 */
const isWhole = (code: string): boolean => walletOf(code) !== null || isMemberPayCode(code);

export interface ScanPaymentWidgetProps {
  /** Cents to be charged. */
  cents: number;
  /** Takes the money; answers what went wrong, in words for the cashier. */
  charge: (code: string) => Promise<string | null>;
  /** A code that was read before: charged when the cashier says so. */
  pendingCode?: string | null;
  onCancel: () => void;
}

/** Reads the customer's code, from a scanner or by hand, and has it charged once. */
export const ScanPaymentWidget = observer(function ScanPaymentWidget({ cents, charge, pendingCode, onCancel }: ScanPaymentWidgetProps) {
  // Only the starting value: a code read before stands in the field and is not charged by
  // mounting.
  const [code, setCode] = useState(pendingCode ?? '');
  const [error, setError] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  // Stands beside `busy` because state changes only with the next render; a second Enter before
  // that would still see the old value, while the ref blocks it at once.
  const running = useRef(false);
  const field = useRef<HTMLInputElement>(null);
  // Time of the last input and the timer for charging without Enter. Starting at -Infinity makes
  // the first gap infinite, so a first input never counts as a scanner's.
  const burst = useRef({ at: -Infinity, timer: undefined as ReturnType<typeof setTimeout> | undefined });

  // The field is not rendered while a charge runs, so it needs the focus again when it returns.
  useEffect(() => {
    if (!busy) field.current?.focus();
  }, [busy]);
  // Without this, a code could still be charged after the widget has gone.
  useEffect(() => () => clearTimeout(burst.current.timer), []);
  // No customer has to hold out a phone in vain.
  useEffect(() => void shared(UnifiedPaymentService).whyNoChannel().then((reason) => reason && setError(reason)), []);

  // The timer is cleared before anything else, so an Enter and the delayed charge cannot both go
  // through for the same input. While a charge runs, further codes are dropped, not queued.
  const submit = async (text: string) => {
    clearTimeout(burst.current.timer);
    const read = text.trim();
    if (running.current) return;
    if (!read) return setError(inOwnWords('请输入付款码'));
    running.current = true;
    setBusy(true);
    setError(null);
    // After a failure the code has to be read or typed again; Enter on the empty field only asks
    // for one.
    setCode('');
    // A rejection becomes text too, so the lines below run in every case and the widget does not
    // stay blocked.
    const failure = await charge(read).catch((thrown: unknown) => S('payments.trouble', { reason: String(thrown) }));
    running.current = false;
    setError(failure && friendly(failure));
    setBusy(false);
  };
  // Where a stall parts the first digits from the rest, they stand in the field.
  const whole = (scanned: string): string => {
    // Read from the element, as it stands at the moment of the scan; while the field is not
    // rendered this adds nothing.
    const joined = `${field.current?.value ?? ''}${scanned}`;
    // With "12" in the field and "3456" scanned, "123456" is charged if that is whole and "3456"
    // is not; otherwise the scan goes on alone.
    return !isWhole(scanned) && isWhole(joined) ? joined : scanned;
  };
  useLayerRules({ scans: (scanned) => void submit(whole(scanned)) });
  // Keeps digits only, so "12 34" becomes "1234". Each input cancels the timer of the one before,
  // so only the last can charge by itself.
  const type = (text: string, at: number) => {
    const digits = text.replace(/\D/g, '');
    setCode(digits);
    clearTimeout(burst.current.timer);
    // Some scanners end their code with nothing; others rest before its Enter, which charges nobody again.
    const submitEarly = () => {
      shared(KeyboardRouter).noteTaken();
      void submit(digits);
    };
    // Inputs at 1000 and 1100 ms are 100 apart, below 150, so a whole code is charged after
    // `handPause`. Had the second come at 1200, it would wait for Enter or the button.
    if (at - burst.current.at < scannerGap && isWhole(digits)) burst.current.timer = setTimeout(submitEarly, handPause);
    burst.current.at = at;
  };

  return (
    <div className={styles.panel}>
      <b className={styles.amount}>¥{Money.display(cents)}</b>
      {busy ? (
        <>
          <Wheel size={48} />
          <p>{S('payments.starting')}</p>
        </>
      ) : (
        <>
          <ScanIcon size={56} />
          <p className={error ? styles.asked : undefined}>{S(pendingCode && code === pendingCode ? 'payments.code_read' : 'payments.scan_code')}</p>
          {error && (
            <p className={styles.error} role="alert">
              {error}
            </p>
          )}
          <input
            ref={field}
            className={styles.field}
            value={code}
            inputMode="none"
            autoComplete="off"
            placeholder={S('payments.code_hint')}
            onChange={({ target, timeStamp }) => type(target.value, timeStamp)}
            onKeyDown={(event) => {
              if (event.key === 'Enter') void submit(code);
            }}
          />
          <div className={styles.buttons}>
            <TouchButton onClick={onCancel}>{S('common.cancel')}</TouchButton>
            <TouchButton kind="go" disabled={!code} onClick={() => submit(code)}>
              {S(pendingCode && code === pendingCode ? 'payments.charge' : 'payments.go_on')}
            </TouchButton>
          </div>
        </>
      )}
    </div>
  );
});

/**
 * The first match wins, so order matters where a message fits several. Patterns must be in lower
 * case, as the message is lowered before the test: "Failed to fetch" finds the first entry.
 */
const friendlier: readonly [RegExp, TextKey][] = [
  [/failed host lookup|connection error|failed to fetch|enotfound/, 'payments.no_line'],
  [/connection timed out|timeout/, 'payments.too_slow'],
  [/connection refused|econnrefused/, 'payments.no_server'],
  [/handshake|certificate/, 'payments.not_safe'],
];

function friendly(message: string): string {
  const lower = message.toLowerCase();
  const better = friendlier.find(([pattern]) => pattern.test(lower));
  if (better) return S(better[1]);
  const told = inOwnWords(message);
  // A text of 60 characters is cut to its first 50 with three dots after them; one of exactly 50
  // stays whole.
  return told.length <= 50 ? told : `${told.slice(0, 50)}...`;
}
