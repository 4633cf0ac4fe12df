import { when } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { chooseMember, removeMember } from '../../services/cart/choose-member';
import type { SaleAction } from '../../services/cart/sale-actions';
import type { SaleService } from '../../services/cart/sale-service';
import { ofMember, releasePayments } from '../../services/checkout/release-payments';
import { blockedReason } from '../../services/members/card-validity';
import { verifyMemberPayCode } from '../../services/members/pay-codes';
import { Money } from '../../utils/money';
import { tellRefusal } from '../cart/attempt-change';
import { tellRepaid } from '../cart/hold-sale';
import { lookUpsOf } from '../cart/look-ups';
import { tillMessages } from '../cart/till-messages';
import { ask } from '../shell/layers/navigator';
import { MemberSelectDialog } from './member-select-dialog';

/** Runs a change of the sale's member, and says why where it is refused. Answers whether it was done. */
async function attempt(service: SaleService, next: Member | null, action: SaleAction, change: () => Promise<string | null>): Promise<boolean> {
  try {
    service.check(action);
    const refused = (next && blockedReason(next)) ?? (await releaseFormer(service, next)) ?? (await change());
    if (refused) tillMessages.center(refused, 'red');
    return refused === null;
  } catch (error) {
    return tellRefusal(error);
  }
}

/** What the former member paid from the card goes back to it first; where that is refused, the member stays. */
async function releaseFormer(service: SaleService, next: Member | null): Promise<string | null> {
  const former = service.sale.member?.memberNo;
  const payments = ofMember(service);
  if (!payments.length || former === next?.memberNo) return null;
  const { kept, toCard } = await releasePayments(service, payments);
  tellRepaid(toCard);
  return kept.length ? S('members.payments_kept') : null;
}

/** Whoever is being put on a sale, by its id: the server can have to say first on which terms. */
const onTheWay = new Map<string, Promise<boolean | void>>();
const patience = 6000;

/**
 * What is paid waits for this, since it brings other prices, yet for no more than six seconds. False where nobody came, or the sale has gone.
 * Undefined where nobody was chosen just now.
 */
export const memberOnTheWay = ({ sale }: SaleService): Promise<boolean | void> | undefined => onTheWay.get(sale.id);

/** Until it has ended, whoever pays waits for the member whom it brings. */
function awaited<Taken extends Member | boolean | null>(service: SaleService, taken: Promise<Taken>): Promise<Taken> {
  const { id } = service.sale;
  const hasGone = when(() => service.sale.id !== id, { timeout: patience }).then(() => false, () => undefined);
  const coming = Promise.race([taken.then(Boolean), hasGone])
    .catch(() => false)
    .finally(() => onTheWay.get(id) === coming && onTheWay.delete(id));
  onTheWay.set(id, coming);
  return taken;
}

const put = (service: SaleService, member: Member, action: SaleAction): Promise<boolean> => attempt(service, member, action, () => chooseMember(service, member, action));

/** Puts a member on the sale. One whom a payment names needs no right of the cashier's: "memberFollows". */
export const takeMember = (service: SaleService, member: Member, action: SaleAction = 'member'): Promise<boolean> => awaited(service, lookUpsOf(service).during(put(service, member, action), 'member'));

/** The same for the owner of a payment code, who is looked for while the customer may pay otherwise: nothing waits. */
export const takePayer = (service: SaleService, member: Member): Promise<boolean> => put(service, member, 'memberFollows');

/** Puts the owner of a live pay code on the sale that it was shown for, and on no later one. Null where that was refused, and told. */
export const takeCodeOwner = (service: SaleService, code: string, refuse: (reason: string) => void): Promise<Member | null> => awaited(service, findCodeOwner(service, code, refuse));

const repeatSeconds = 10;

/** A code can be read once more right after it has paid: only goods show that its owner buys again. */
const justPaid = ({ isEmpty, lastOrder, lastSettled }: SaleService): string | null | undefined => (isEmpty && performance.now() - lastSettled < repeatSeconds * 1000 ? lastOrder?.memberNo : undefined);

async function findCodeOwner(service: SaleService, code: string, refuse: (reason: string) => void): Promise<Member | null> {
  const { id } = service.sale;
  // Once the server has answered, the next customer's goods can be there.
  const former = justPaid(service);
  const verified = await verifyMemberPayCode(code);
  if (!verified.success) return refuse(verified.message), null;
  if (service.sale.id !== id) return null;
  if (verified.member.memberNo === former) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange'), null;
  return (await put(service, verified.member, 'member')) ? verified.member : null;
}

export const leaveMember = (service: SaleService): Promise<boolean> => attempt(service, null, 'memberFollows', async () => (removeMember(service), null));

const mayChoose = (service: SaleService): boolean => service.isAllowed('member') || (tillMessages.noPermission('rights.member_sale'), false);

/** Whoever becomes a member at the till is on the sale that is there. */
export async function addMemberToSale(service: SaleService): Promise<void> {
  if (!mayChoose(service)) return;
  const { AddMemberDialog } = await import('./add-member-dialog');
  const { id } = service.sale;
  const member = await ask(AddMemberDialog, {}, { dismissible: false, name: 'AddMemberDialog' });
  if (member && service.sale.id === id) await takeMember(service, member);
}

/** Tells a member who has come to the till what is on the card. */
const greetMember = ({ name, balance }: Member): void => tillMessages.center(S('cashier.welcome_member', { name, balance: Money.format(balance) }), 'green');

/** From the list, while goods are sold. */
export async function selectMemberAtTill(service: SaleService): Promise<void> {
  if ((await selectMember(service)) && service.sale.member) greetMember(service.sale.member);
}

/** Answers whether the sale has another member now. */
export async function selectMember(service: SaleService): Promise<boolean> {
  if (!mayChoose(service)) return false;
  const chosen = await ask(MemberSelectDialog, { currentMember: service.sale.member }, { dismissible: false });
  if (!chosen) return false;
  return chosen === 'none' ? leaveMember(service) : takeMember(service, chosen);
}
