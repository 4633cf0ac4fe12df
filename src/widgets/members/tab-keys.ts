import type { NumberEntry } from '../kit/number-entry';
import { useKeys } from '../shell/keys/keyboard';
import { goToField, isTextField, leaveField } from '../shell/keys/text-field';
import type { QuickRechargeState } from './quick-recharge-state';

/** Tab goes to and fro between an amount that the keypad writes and the field "remark". Backwards from the amount it reaches the keys above. */
export const useTabToRemark = (amount: NumberEntry): void =>
  useKeys(({ key, shiftKey, target }) => {
    if (key !== 'Tab') return false;
    if (isTextField(target)) {
      leaveField();
      amount.renew();
    } else if (shiftKey) return false;
    else goToField('remark');
    return true;
  });

/** Tab goes to and fro between amount and gift, while a real keyboard writes one of them. */
export const useTabBetweenAmounts = (state: QuickRechargeState, hardwareKeys = true): void =>
  useKeys(({ key, target }) => {
    if (key !== 'Tab' || !hardwareKeys || isTextField(target) || state.box === null || state.scanning) return false;
    state.turnTo(state.box === 'amount' ? 'gift' : 'amount');
    return true;
  });
