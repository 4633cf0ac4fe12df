/*
 * Translates between the options tapped in a dialog and the fields a cart line keeps. resultOf
 * turns a choice into names, ids, a note and an extra price; earlierChoice goes the other way, so
 * that a line can be opened again with its options marked.
 */
import type { CartItem } from '../../../models/cart-item';
import type { FlavorResult } from '../../../services/cart/change-line';
import type { FlavorGroup, FlavorOption } from '../../../services/products/flavor-options';
import { Money } from '../../../utils/money';

/** What was tapped: at most one option of each group. */
export type FlavorChoice = ReadonlyMap<FlavorGroup, FlavorOption>;

type ChosenLine = Pick<CartItem, 'flavorItemIds' | 'flavorSpec' | 'flavorPractice' | 'note'>;

/** 2.50 is 2.5. */
const labelOf = ({ name, extra }: FlavorOption): string => (extra > 0 ? `${name}+${Money.centsToYuan(Money.yuanToCents(extra))}元` : name);

/** Sizes and ways of preparing are numbered apart: an id alone can be either's. */
function wasChosen({ flavorItemIds, flavorSpec, flavorPractice }: ChosenLine, { kind }: FlavorGroup, { id, name }: FlavorOption): boolean {
  const chosen = kind === 'spec' ? flavorSpec : flavorPractice;
  // The plus signs on both sides make whole names match: 冰 is not found in "+少冰+".
  return flavorItemIds.includes(id) && `+${chosen ?? ''}+`.includes(`+${name}+`);
}

/** What the line was wanted with so far; older lines have only the note. */
export function earlierChoice(line: ChosenLine, groups: readonly FlavorGroup[]): FlavorChoice {
  // The note is read only where no ids are stored. "大杯+3元+少冰" leaves 大杯 and 少冰, as the price piece
  // is dropped.
  const names = new Set(line.flavorItemIds.length ? [] : (line.note ?? '').split(/[+＋\s,，、|]+/).filter((piece) => piece && !/^\d+(\.\d+)?元$/.test(piece)));
  const chosen = new Map<FlavorGroup, FlavorOption>();
  for (const group of groups) {
    const option = group.options.find((each) => names.has(each.name) || wasChosen(line, group, each));
    if (!option) continue;
    // A name from the note serves one group only; a later group with an option of the same name
    // does not get it too.
    names.delete(option.name);
    chosen.set(group, option);
  }
  return chosen;
}

export function resultOf(groups: readonly FlavorGroup[], chosen: FlavorChoice): FlavorResult {
  // The order is that of the groups, not of the taps.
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
