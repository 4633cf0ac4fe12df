/*
 * A column draws the visible function buttons in the shop's order and hands a tapped one to
 * runFunction. Below them stand the way into the settings dialog and the call for remote help. The
 * column holds its own list, which it reads when it mounts and again after the dialog has saved.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { platform } from '../../../platform';
import { errorText } from '../../../utils/error-text';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';
import { FunctionButtonSettingsDialog } from './function-button-settings-dialog';
import { loadFunctionButtons } from './function-buttons';
import styles from './function-column.module.css';
import { labelOf, mayRun, runFunction } from './function-actions';

/**
 * A false answer means that no remote program was there to start and shows in orange; a thrown
 * error shows in red with its reason. Success says nothing. As errors are caught here, the caller
 * can drop the promise.
 */
async function startRemoteHelp(): Promise<void> {
  try {
    if (!(await platform.device.startRemoteHelp())) tillMessages.center(S('cashier.no_remote_program'), 'orange');
  } catch (error) {
    tillMessages.center(S('cashier.remote_help_failed', { reason: errorText(error) }), 'red');
  }
}

/** What a cashier needs now and then. */
export const FunctionColumn = observer(function FunctionColumn() {
  const [buttons, setButtons] = useState(loadFunctionButtons);
  const arrange = async () => {
    // The dialog answers with true and not with the list, so the new arrangement is read back from
    // the preferences. Closing it without saving leaves the column as it was.
    if (await ask(FunctionButtonSettingsDialog, {})) setButtons(loadFunctionButtons());
  };
  // A button that may not run is marked through data-allowed but not disabled: its tap still
  // reaches runFunction.
  return (
    <nav className={styles.column}>
      <div className={styles.buttons}>
        {buttons
          .filter(({ visible }) => visible)
          .map((button) => (
            <button type="button" key={button.id} data-allowed={mayRun(button)} onClick={() => void runFunction(button)}>
              {labelOf(button)}
            </button>
          ))}
        <button type="button" className={styles.more} onClick={() => void arrange()}>
          {S('cashier.more')}
        </button>
      </div>
      <button type="button" className={styles.assist} onClick={() => void startRemoteHelp()}>
        {S('cashier.remote_assist')}
      </button>
    </nav>
  );
});
