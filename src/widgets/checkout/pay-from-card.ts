import type { SaleService } from '../../services/cart/sale-service';
import { type PayOutcome, payFor } from '../../services/checkout/pay-sale';
import { shared } from '../../utils/registry';
import { Money } from '../../utils/money';
import { OperationGuard } from '../../utils/operation-guard';
import { tillMessages } from '../cart/till-messages';
import { BalancePaymentDialog } from '../members/balance-payment-dialog';
import { selectMember } from '../members/choose-member';
import { PayPasswordDialog } from '../members/pay-password-dialog';
import { showPaying } from '../payments/show-paying';
import { ask } from '../shell/navigator';

/** What the sale has taken from the member's balance already, in cents. */
const paidFromBalance = ({ payments }: SaleService): number => payments.reduce((sum, { method, amount }) => sum + (method === 'balance' ? Money.yuanToCents(amount) : 0), 0);

/** Asks for an amount, and for the member's password where it is needed, and takes it from the card. Null where nothing was taken. */
export async function payFromBalance(service: SaleService, { codeShown = false } = {}): Promise<PayOutcome | null> {
  const guard = shared(OperationGuard);
  if (!guard.tryAcquireDialog()) return null;
  try {
    if (!service.sale.member && !(await selectMember(service))) return null;
    const { member, level } = service.sale;
    if (!member) return null;
    const cardNo = member.memberNo?.trim();
    const cents = await ask(BalancePaymentDialog, { member, level, owed: service.totals.left, paid: paidFromBalance(service) }, { dismissible: false });
    if (!cents) return null;
    if (!cardNo) return tillMessages.error('该会员没有卡号，无法使用余额支付。请在会员资料中补全卡号'), null;
    const amount = Money.centsToYuan(cents);
    const { payPasswordEnabled, payPassword, name } = member;
    if (!codeShown && payPasswordEnabled && payPassword && !(await ask(PayPasswordDialog, { memberName: name, payPassword, amount }, { dismissible: false }))) return null;
    return await showPaying(service, { method: 'balance', place: 'checkout', cents }, () => payFor(service, { method: 'balance', cents, memberCardNo: cardNo, before: member.balance }));
  } finally {
    guard.releaseDialog();
  }
}
