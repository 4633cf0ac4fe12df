/*
 * Lets the options of a product be tapped and closes with the FlavorResult they make. The choice
 * starts from what the line already had, and each tap replaces it with a new map. The result is
 * worked out anew on every render, so the price in the title and the answer given on confirming
 * come from the same choice.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { CartItem } from '../../../models/cart-item';
import type { FlavorResult } from '../../../services/cart/change-line';
import type { FlavorGroup, FlavorOption } from '../../../services/products/flavor-options';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import { earlierChoice, resultOf } from './flavor-choice';
import styles from './flavor-dialog.module.css';

interface FlavorDialogProps {
  line: CartItem;
  groups: readonly FlavorGroup[];
  /** What a piece costs that is wanted so, in yuan. */
  priceWith: (wanted: FlavorResult) => number;
}

/** Asks how a product is wanted: at most one option of each group. */
export const FlavorDialog = observer(function FlavorDialog({ line, groups, priceWith, close }: FlavorDialogProps & DialogProps<FlavorResult>) {
  // Read from the line once, at opening; after that only taps change it.
  const [chosen, setChosen] = useState(() => earlierChoice(line, groups));
  const wanted = resultOf(groups, chosen);
  const choose = (group: FlavorGroup, option: FlavorOption) => {
    // A copy, because React skips the render when it is given the same map again.
    const next = new Map(chosen);
    // A second tap on the chosen option takes it off, while another option of the group replaces
    // it. Options are compared as objects, not by id.
    if (next.get(group) === option) next.delete(group);
    else next.set(group, option);
    setChosen(next);
  };
  // Nothing has to be chosen: an empty choice is also confirmed, with null names and an empty
  // note.
  const confirm = () => close(wanted);
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S('common.ok')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`${line.product.name}  ¥${Money.format(priceWith(wanted))}`} width={620} actions={actions} onConfirm={confirm} onClose={() => close()}>
      {groups.map((group) => (
        <section key={group.kind + group.id} className={styles.group}>
          <h3>{group.name}</h3>
          {group.options.map((option) => (
            <button type="button" key={option.id} className={styles.option} aria-pressed={chosen.get(group) === option} onClick={() => choose(group, option)}>
              {option.name}
              {option.extra !== 0 && <small>{`${option.extra > 0 ? '+' : '-'}¥${Math.abs(option.extra)}`}</small>}
            </button>
          ))}
        </section>
      ))}
    </DialogFrame>
  );
});
