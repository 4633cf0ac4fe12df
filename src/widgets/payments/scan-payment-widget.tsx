import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { useLayerRules } from '../shell/keys/keyboard';
import { ScanIcon } from './payment-look';
import styles from './scan-payment-widget.module.css';

/** Milliseconds between two keys of a scanner, at the most, and until a code without Enter counts as complete. */
const scannerGap = 150;
const scannerEnd = 100;
const shortestCode = 16;
const idle = '请扫描顾客付款码';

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
  const [code, setCode] = useState(pendingCode ?? '');
  const [error, setError] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  const running = useRef(false);
  const field = useRef<HTMLInputElement>(null);
  const burst = useRef({ at: -Infinity, timer: undefined as ReturnType<typeof setTimeout> | undefined });

  useEffect(() => {
    if (!busy) field.current?.focus();
  }, [busy]);
  useEffect(() => () => clearTimeout(burst.current.timer), []);

  const submit = async (text: string) => {
    clearTimeout(burst.current.timer);
    const read = text.trim();
    if (running.current) return;
    if (!read) return setError('请输入付款码');
    running.current = true;
    setBusy(true);
    setError(null);
    setCode('');
    const failure = await charge(read).catch((thrown: unknown) => `支付异常: ${String(thrown)}`);
    running.current = false;
    setError(failure && friendly(failure));
    setBusy(false);
  };
  useLayerRules({ scans: (scanned) => void submit(scanned) });
  const type = (text: string, at: number) => {
    const digits = text.replace(/\D/g, '');
    setCode(digits);
    clearTimeout(burst.current.timer);
    // Some scanners end their code with nothing.
    if (at - burst.current.at < scannerGap && digits.length >= shortestCode) burst.current.timer = setTimeout(() => void submit(digits), scannerEnd);
    burst.current.at = at;
  };

  return (
    <div className={styles.panel}>
      <b className={styles.amount}>¥{Money.display(cents)}</b>
      {busy ? (
        <>
          <Wheel size={48} />
          <p>正在发起支付...</p>
        </>
      ) : (
        <>
          <ScanIcon size={56} />
          <p>{pendingCode && code === pendingCode ? '已读取付款码，确认金额后点「确认收款」' : idle}</p>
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
            placeholder="扫描或输入付款码"
            onChange={({ target, timeStamp }) => type(target.value, timeStamp)}
            onKeyDown={(event) => {
              if (event.key === 'Enter') void submit(code);
            }}
          />
          <div className={styles.buttons}>
            <TouchButton onClick={onCancel}>{S('common.cancel')}</TouchButton>
            <TouchButton kind="go" disabled={!code} onClick={() => submit(code)}>
              {pendingCode && code === pendingCode ? '确认收款' : '继续付款'}
            </TouchButton>
          </div>
        </>
      )}
    </div>
  );
});

const friendlier: readonly [RegExp, string][] = [
  [/failed host lookup|connection error|failed to fetch|enotfound/, '网络连接失败，请检查网络后重试'],
  [/connection timed out|timeout/, '网络请求超时，请检查网络后重试'],
  [/connection refused|econnrefused/, '无法连接服务器，请稍后重试'],
  [/handshake|certificate/, '网络安全连接失败，请检查网络环境'],
];

function friendly(message: string): string {
  const lower = message.toLowerCase();
  const better = friendlier.find(([pattern]) => pattern.test(lower));
  if (better) return better[1];
  return message.length <= 50 ? message : `${message.slice(0, 50)}...`;
}
