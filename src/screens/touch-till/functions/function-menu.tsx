/*
 * A dialog offers the function buttons, and the one that is tapped becomes its answer and is then
 * run. It lists the whole catalogue in its usual order, so neither the shop's arrangement nor
 * hidden buttons matter here.
 */
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../../widgets/shell/layers/navigator';
import { labelOf, mayRun, runFunction } from './function-actions';
import { allButtons, type FunctionButton } from './function-buttons';
import styles from './function-column.module.css';

/** Stands for the function column where a screen has no room for it. */
export async function chooseFunction(): Promise<void> {
  const chosen = await ask(FunctionMenu, {});
  // Closing the menu without a choice answers nothing, and nothing runs.
  if (chosen) await runFunction(chosen);
}

function FunctionMenu({ close }: DialogProps<FunctionButton>) {
  return (
    <DialogFrame title={S('cashier.more')} width={480} onClose={() => close()}>
      <div className={styles.menu}>
        {allButtons.map((button) => (
          <TouchButton key={button.id} kind={mayRun(button) ? 'plain' : 'quiet'} onClick={() => close(button)}>
            {labelOf(button)}
          </TouchButton>
        ))}
      </div>
    </DialogFrame>
  );
}
