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
import styles from './flavor-dialog.module.css';

type Chosen = ReadonlyMap<FlavorGroup, FlavorOption>;

/** 2.50 is 2.5. */
const labelOf = ({ name, extra }: FlavorOption): string => (extra > 0 ? `${name}+${Money.centsToYuan(Money.yuanToCents(extra))}元` : name);

/** Asks how a product is wanted: at most one option of each group. */
export const FlavorDialog = observer(function FlavorDialog({ line, groups, close }: { line: CartItem; groups: readonly FlavorGroup[] } & DialogProps<FlavorResult>) {
  const [chosen, setChosen] = useState<Chosen>(() => earlierChoice(line, groups));
  const extra = [...chosen.values()].reduce((cents, option) => cents + Money.yuanToCents(option.extra), 0);
  const choose = (group: FlavorGroup, option: FlavorOption) => {
    const next = new Map(chosen);
    if (next.get(group) === option) next.delete(group);
    else next.set(group, option);
    setChosen(next);
  };
  const confirm = () => close(resultOf(groups, chosen));
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S('common.ok')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`${line.product.name}  ¥${Money.display(Money.yuanToCents(line.price) - Money.yuanToCents(line.flavorExtra) + extra)}`} width={620} actions={actions} onConfirm={confirm} onClose={() => close()}>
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

/** By the options' ids; older lines have only the note. */
function earlierChoice({ flavorItemIds, note }: CartItem, groups: readonly FlavorGroup[]): Chosen {
  const names = new Set(flavorItemIds.length ? [] : (note ?? '').split(/[+＋\s,，、|]+/).filter((piece) => piece && !/^\d+(\.\d+)?元$/.test(piece)));
  const chosen = new Map<FlavorGroup, FlavorOption>();
  for (const group of groups) {
    const option = group.options.find(({ id, name }) => flavorItemIds.includes(id) || names.has(name));
    if (!option) continue;
    names.delete(option.name);
    chosen.set(group, option);
  }
  return chosen;
}

function resultOf(groups: readonly FlavorGroup[], chosen: Chosen): FlavorResult {
  const picks = groups.flatMap((group) => (chosen.has(group) ? { kind: group.kind, option: chosen.get(group)! } : []));
  const names = (kind: FlavorGroup['kind']): string | null => picks.filter((pick) => pick.kind === kind).map(({ option }) => option.name).join('+') || null;
  return {
    spec: names('spec'),
    practice: names('practice'),
    extraPrice: Money.centsToYuan(picks.reduce((cents, { option }) => cents + Money.yuanToCents(option.extra), 0)),
    itemIds: picks.map(({ option }) => option.id),
    note: picks.map(({ option }) => labelOf(option)).join('+'),
  };
}
