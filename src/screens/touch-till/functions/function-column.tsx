import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { printsReceipts } from '../../../services/printing/after-sale';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';
import { FunctionButtonSettingsDialog } from './function-button-settings-dialog';
import { type FunctionButton, loadFunctionButtons } from './function-buttons';
import styles from './function-column.module.css';
import { mayRun, runFunction } from './function-actions';

/** What a cashier needs now and then. */
export const FunctionColumn = observer(function FunctionColumn() {
  const [buttons, setButtons] = useState(loadFunctionButtons);
  const [hasReceipts, setHasReceipts] = useState(printsReceipts);
  const arrange = async () => {
    if (await ask(FunctionButtonSettingsDialog, {})) setButtons(loadFunctionButtons());
  };
  const run = async (button: FunctionButton) => {
    await runFunction(button);
    setHasReceipts(printsReceipts());
  };
  const labelOf = ({ id, label }: FunctionButton): string => {
    if (id === '7') return S(hasReceipts ? 'cashier.func_btn.receipt_on' : 'cashier.func_btn.receipt_off');
    return S(label);
  };
  return (
    <nav className={styles.column}>
      <div className={styles.buttons}>
        {buttons
          .filter(({ visible }) => visible)
          .map((button) => (
            <button type="button" key={button.id} data-allowed={mayRun(button)} onClick={() => void run(button)}>
              {labelOf(button)}
            </button>
          ))}
        <button type="button" className={styles.more} onClick={() => void arrange()}>
          {S('cashier.more')}
        </button>
      </div>
      <button type="button" className={styles.assist} onClick={() => tillMessages.center(S('cashier.no_remote_program'), 'orange')}>
        {S('cashier.remote_assist')}
      </button>
    </nav>
  );
});
