import { S } from '../../l10n/localization-service';
import { TouchButton } from '../kit/touch-button';
import type { DialogProps } from '../shell/layers/navigator';
import { TillDialog } from './till-dialog';

/** Asks whether the customer's goods may wait until the next shift. Whoever goes on pressing keys stays. */
export function LeaveSaleDialog({ close }: DialogProps<boolean>) {
  const stay = () => close(false);
  const actions = (
    <>
      <TouchButton kind="danger" onClick={() => close(true)}>
        {S('keyboard.leave_sale')}
      </TouchButton>
      <TouchButton kind="go" onClick={stay}>
        {S('keyboard.key.stay')}
      </TouchButton>
    </>
  );
  return (
    <TillDialog title={S('keyboard.leave_sale_title')} width={480} actions={actions} onConfirm={stay} onClose={stay}>
      {S('keyboard.leave_sale_text')}
    </TillDialog>
  );
}
