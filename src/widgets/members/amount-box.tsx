import { observer } from 'mobx-react-lite';
import { leaveField } from '../shell/keys/text-field';
import styles from './amount-box.module.css';
import type { QuickRechargeState, RechargeBox } from './quick-recharge-state';

interface AmountBoxProps {
  state: QuickRechargeState;
  box: RechargeBox;
  label: string;
  /** Other than to give up the package that was chosen. */
  onSelect?: (box: RechargeBox) => void;
}

/** An amount of a recharge, which the keys write once it is tapped. */
export const AmountBox = observer(function AmountBox({ state, box, label, onSelect = state.select }: AmountBoxProps) {
  const select = (): void => {
    leaveField();
    onSelect(box);
  };
  return (
    <button type="button" className={styles.box} aria-pressed={state.box === box} onClick={select}>
      {label}
      <b dir="ltr">
        <span>¥</span>
        {state[box].text || '0'}
      </b>
    </button>
  );
});
