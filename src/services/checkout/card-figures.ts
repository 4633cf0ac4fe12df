import { reaction } from 'mobx';
import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { SaleRefused, type SaleService } from '../cart/sale-service';
import { getMemberByCardNo } from '../members/member-lookups';
import { MemberService } from '../members/member-service';
import { memberOnServer } from '../members/server-member';

type Figures = Partial<Pick<Member, 'balance' | 'principalBalance' | 'giftBalance' | 'points'>>;

const cardOf = ({ sale }: SaleService): string => sale.member?.memberNo?.trim() ?? '';

/** Shows what the till knows of the card by now: it has just paid. */
export async function showFigures(service: SaleService): Promise<void> {
  const cardNo = cardOf(service);
  const now = cardNo && (await getMemberByCardNo(cardNo));
  if (now) show(service, cardNo, { balance: now.balance, principalBalance: now.principalBalance, giftBalance: now.giftBalance, points: now.points });
}

/** Asks the server for the balance: the member may have paid elsewhere, or topped up. Without an answer it stays as it is. */
export async function refreshBalance(service: SaleService): Promise<void> {
  const cardNo = cardOf(service);
  if (!cardNo) return;
  try {
    const books = await database().database();
    const [before] = await books.query('SELECT total_balance FROM members WHERE member_no = ?', [cardNo]);
    const record = await memberOnServer(cardNo);
    if (!record) return;
    const { balance, principalBalance, giftBalance } = Member.fromJson(record);
    const figures = { total_balance: balance, principal_balance: principalBalance, gift_balance: giftBalance };
    // The receipt reads the till's copy. What the card has paid here meanwhile is newer than this answer.
    const isNewest = !before || (await books.update('members', figures, 'member_no = ? AND total_balance IS ?', [cardNo, before.total_balance ?? null])) > 0;
    if (isNewest) show(service, cardNo, { balance, principalBalance, giftBalance });
  } catch (error) {
    debugLog(`⚠️ [结算] 会员余额未刷新: ${String(error)}`);
  }
}

/** For a till whose checkout is always open: asks for the balance of each customer, and shows what comes to the card later. Answers what ends it. */
export function followCard(service: SaleService): () => void {
  const members = shared(MemberService);
  const stopAsking = reaction(() => cardOf(service), () => void refreshBalance(service), { fireImmediately: true });
  const stopShowing = reaction(
    () => members.changes,
    () => (members.changedCardNo ?? cardOf(service)) === cardOf(service) && void showFigures(service),
  );
  return () => {
    stopAsking();
    stopShowing();
  };
}

/** Where the sale may not change now, it is left alone: paying asks for the figures again. */
function show(service: SaleService, cardNo: string, figures: Figures): void {
  if (cardOf(service) !== cardNo) return;
  try {
    service.change('memberFollows', (sale) => (sale.member ? { ...sale, member: { ...sale.member, ...figures } } : sale));
  } catch (error) {
    if (!(error instanceof SaleRefused)) throw error;
  }
}
