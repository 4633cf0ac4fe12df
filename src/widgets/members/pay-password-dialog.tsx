/*
 * Collects six digits on a keypad and checks them on the till against the member's payPassword.
 * The sixth digit starts the check by itself; a match closes with true, a mismatch empties the
 * boxes for another try, and closing the dialog answers false. The digits live only in this
 * component's state, and the boxes are drawn from how many there are.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { sha256 } from '../../utils/sha256';
import { NumberKeyboard } from '../kit/number-keyboard';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { LockIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './member-payment.module.css';

const length = 6;

interface PayPasswordDialogProps {
  memberName: string;
  /** The digest of the six digits, or, from older servers, the digits. */
  payPassword: string;
  /** Yuan. */
  amount: number;
}

/** The member types six digits; they are never shown, kept or sent. */
export const PayPasswordDialog = observer(function PayPasswordDialog({ memberName, payPassword, amount, close }: PayPasswordDialogProps & DialogProps<boolean>) {
  const [digits, setDigits] = useState('');
  const [error, setError] = useState('');
  // Further keys are ignored once six digits stand, also while the digest is being computed. The
  // check is given next, because digits keeps its old value until the following render.
  const press = (key: string) => {
    if (digits.length >= length) return;
    const next = (digits + key).slice(0, length);
    setDigits(next);
    setError('');
    if (next.length === length) void verify(next);
  };
  // A stored value equal to the digits matches without hashing; otherwise their SHA-256 digest is
  // compared. On failure the digits are cleared, since press would take no new ones while six
  // remain.
  const verify = async (typed: string) => {
    if (payPassword === typed || payPassword === (await sha256(typed))) return close(true);
    setError(S('members.password_wrong'));
    setDigits('');
  };
  // Serves backspace, clear and the restoring of remembered digits. It sets them without checking,
  // so six restored digits wait for the confirm key.
  const correct = (text: string) => {
    setDigits(text);
    setError('');
  };
  return (
    <DialogFrame title={S('members.password_title')} icon={<LockIcon size={26} />} width={440} onClose={() => close(false)}>
      <div className={styles.note}>
        <b>{memberName}</b>
        <b data-color="red">{S('members.to_pay', { amount: amount.toFixed(2) })}</b>
      </div>
      <p className={styles.error}>{error || S('members.password_wanted')}</p>
      <div className={styles.boxes}>
        {Array.from({ length }, (_, index) => (
          <span key={index} className={styles.box} data-filled={index < digits.length}>
            {index < digits.length && '●'}
          </span>
        ))}
      </div>
      <div style={{ height: 280, marginTop: 16 }}>
        <NumberKeyboard
          allowDecimal={false}
          onDotPressed={() => undefined}
          onNumberPressed={press}
          onBackspacePressed={() => correct(digits.slice(0, -1))}
          onClearPressed={() => correct('')}
          remember={() => () => correct(digits)}
          onConfirmPressed={() => digits.length === length && void verify(digits)}
        />
      </div>
    </DialogFrame>
  );
});
