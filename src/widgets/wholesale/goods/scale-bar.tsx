/*
 * Shows the weight on the till's scale, in jin or kilograms as the settings say, and hands taps
 * for tare and zero on to `TillScale`. A tare that fails is both spoken and shown.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { TillScale } from '../../../services/scales/till-scale';
import { SettingsService } from '../../../services/shell/settings-service';
import { shared } from '../../../utils/registry';
import { fromKilograms } from '../../../utils/weight-units';
import { tillMessages } from '../../cart/till-messages';
import { speak } from '../voice';
import styles from './scale-bar.module.css';

/** What lies on the scale. Alone, since it changes many times a second. */
export const ScaleBar = observer(function ScaleBar() {
  const { showsJin } = shared(SettingsService);
  const { weight, isConnected, zero, tare } = shared(TillScale);
  // The connection is looked at first, so that without a scale `tare` is not called and the fault
  // names the real cause. A fault is a pair: the words for the voice, which are Chinese in every
  // language, and the key of the text for the screen. Null means that it was tared.
  const takeOff = async () => {
    const fault = !isConnected ? (['通讯秤未连接', 'wholesale.no_scale'] as const) : (await tare()) ? null : (['去皮失败', 'wholesale.not_tared'] as const);
    if (!fault) return;
    speak(fault[0]);
    tillMessages.center(S(fault[1]), 'orange');
  };
  return (
    <div className={styles.scale}>
      <output data-connected={isConnected || undefined}>
        {fromKilograms(weight, showsJin ? '斤' : 'kg').toFixed(3)} <small>{showsJin ? S('common.jin') : 'kg'}</small>
      </output>
      <button type="button" className={styles.tare} onClick={() => void takeOff()}>
        {S('cashier.tare')}
      </button>
      <button type="button" className={styles.zero} onClick={() => void zero()}>
        {S('cashier.zero')}
      </button>
    </div>
  );
});
