import { reaction } from 'mobx';
import { shared } from '../../utils/registry';
import { type CardFigures, SaleRefused, type SaleService } from '../cart/sale-service';
import { getMemberByCardNo } from '../members/member-lookups';
import { MemberService } from '../members/member-service';
import { refreshMembersFromCloud } from '../members/server-member';

const cardOf = ({ sale }: SaleService): string => sale.member?.memberNo?.trim() ?? '';

/** Shows what the till knows of the card by now: it has just paid. */
export async function showFigures(service: SaleService): Promise<void> {
  const cardNo = cardOf(service);
  const now = cardNo && (await getMemberByCardNo(cardNo));
  if (now) show(service, cardNo, { balance: now.balance, principalBalance: now.principalBalance, giftBalance: now.giftBalance, points: now.points });
}

/** Asks the server for the balance: the member may have paid elsewhere, or topped up. Without an answer it stays as it is. */
export async function refreshBalance(service: SaleService): Promise<void> {
  if (await refreshMembersFromCloud(cardOf(service))) await showFigures(service);
}

/** Shows what comes to the card, or leaves it, from now on: money that a member gets back can be a while. Answers what ends it. */
export function showChanges(service: SaleService): () => void {
  const members = shared(MemberService);
  return reaction(
    () => members.changes,
    () => (members.changedCardNo ?? cardOf(service)) === cardOf(service) && void showFigures(service),
  );
}

/** For a till whose checkout is always open: asks for the balance of each customer, and shows what comes to the card later. Answers what ends it. */
export function followCard(service: SaleService): () => void {
  const stopAsking = reaction(() => cardOf(service), () => void refreshBalance(service), { fireImmediately: true });
  const stopShowing = showChanges(service);
  return () => {
    stopAsking();
    stopShowing();
  };
}

/** Where the sale may not change now, it is left alone: paying asks for the figures again. */
function show(service: SaleService, cardNo: string, figures: CardFigures): void {
  if (cardOf(service) !== cardNo) return;
  try {
    service.changeCard(figures);
  } catch (error) {
    if (!(error instanceof SaleRefused)) throw error;
  }
}
