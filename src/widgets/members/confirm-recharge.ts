import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { Recharge } from '../../services/members/money/recharge';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { leaveField } from '../shell/keys/text-field';
import { confirm } from '../shell/layers/confirm';
import { CenteredToast } from '../shell/messages/centered-toast';
import type { QuickRechargeState } from './quick-recharge-state';
import { takeRecharge } from './take-recharge';

/** Once nobody has to wait any longer: with the member's new balance, or with none where the money is still followed. */
export type RechargeEnd = (credited: Member | null, wanted: Recharge) => void;

/** Takes the money and tells of it. Answers what went wrong, in words for the cashier. */
export async function creditCard(state: QuickRechargeState, onEnd: RechargeEnd, wanted: Recharge, code?: string): Promise<string | null> {
  const outcome = await takeRecharge(state, wanted, code);
  if (!outcome) return null;
  if (outcome.state === 'refused') return outcome.message;
  if (outcome.state === 'done') state.tell(outcome, wanted);
  else CenteredToast.info(S('dialogs.quick_recharge.under_way'));
  onEnd(outcome.state === 'done' ? outcome.member : null, wanted);
  return null;
}

/** Cents from which on it is more likely a phone number that was typed for the next customer. */
const unlikelyAmount = 100_000_00;

async function isMeant({ member, amount, bonus }: Recharge): Promise<boolean> {
  if (Money.yuanToCents(amount) + Money.yuanToCents(bonus) < unlikelyAmount) return true;
  const content = S('dialogs.quick_recharge.much_question', { name: member.name, amount: Money.format(amount), gift: Money.format(bonus) });
  return (await confirm({ title: S('dialogs.quick_recharge.recharge_amount'), content, yes: S('dialogs.quick_recharge.much_yes'), danger: true })) === true;
}

/** What the button of a recharge does: it takes cash, or asks for the customer's code. */
export async function confirmRecharge(state: QuickRechargeState, onEnd: RechargeEnd): Promise<void> {
  const { obstacle } = state;
  if (obstacle?.kind === 'right') return tillMessages.noPermission('rights.recharge');
  if (obstacle?.kind === 'card') return CenteredToast.error(obstacle.message);
  if (obstacle) {
    leaveField();
    state.turnTo('amount');
    return CenteredToast.error(S('dialogs.quick_recharge.enter_amount'));
  }
  const { wanted } = state;
  if (!(await isMeant(wanted))) return;
  // Whatever comes of it, the next key begins the amount anew: the gift may have been typed last.
  state.turnTo('amount');
  if (state.method === 'scan') return state.scan(wanted);
  const failure = await creditCard(state, onEnd, wanted);
  if (failure) CenteredToast.error(failure);
}
