/*
 * Sells the whole cart on a customer's account. The checks run from cheap to slow: no part paid
 * yet, online, a customer, a card number; then the account is read from the server and the seller
 * is asked. Only after a yes does payFor book the sale. Every refusal along the way returns null.
 */
import { S } from '../../../l10n/localization-service';
import { real } from '../../../models/read-json';
import type { SaleService } from '../../../services/cart/sale-service';
import { payFor, type PayOutcome } from '../../../services/checkout/pay-sale';
import { memberOnServer } from '../../../services/members/server-member';
import { NetworkManager } from '../../../services/sync/network-manager';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { Row } from '../../../widgets/kit/keypad-dialog';
import { selectMember } from '../../../widgets/members/choose-member';
import { showPaying, showPreparing } from '../../../widgets/payments/show-paying';
import { CardIcon, WarningIcon } from '../../../widgets/shell/icons';
import { confirm } from '../../../widgets/shell/layers/confirm';
import { speak } from '../../../widgets/wholesale/voice';

/** What the customer owes by now, and may owe; cents. A limit of 0 is none. */
interface Account {
  /**
   * Comes from the server in yuan and is converted in accountOf, so that it can be reckoned
   * against the cents of the sale.
   */
  debt: number;
  limit: number;
}

/** The customer takes the goods and pays later: all of the sale, never a rest. Null where nothing was agreed. */
export async function payOnCredit(service: SaleService): Promise<PayOutcome | null> {
  if (service.payments.length) return tillMessages.center(S('wholesale.credit_only_whole'), 'orange'), null;
  if (!shared(NetworkManager).isOnline) {
    speak('网络不可用，挂账功能暂不可用');
    return tillMessages.error(S('members.credit_offline')), null;
  }
  // A customer who is already on the sale is kept and no dialog opens; isNew is then false and the
  // name is not announced.
  const isNew = !service.sale.member && (await selectMember(service));
  const { member } = service.sale;
  if (!member) return speak('挂账必须选择客户'), null;
  if (isNew) speak(`已选择${member.name}`);
  // A number of mere spaces is trimmed to nothing and refused like a missing one, as the account
  // is looked up by it.
  const memberCardNo = member.memberNo?.trim();
  if (!memberCardNo) return tillMessages.error(S('members.debt_no_card')), null;

  // Kept from before the waits, to be compared with what is left after the seller's answer. If
  // they differ everything starts over, so the amount agreed to is the amount booked.
  const cents = service.totals.left;
  // Other tills sell to the same customer.
  const account = await showPreparing({ method: 'credit', place: 'till', cents }, () => accountOf(memberCardNo)).catch(() => null);
  // A failed request and a customer the server does not know both arrive here as null.
  if (!account) return tillMessages.error(S('members.credit_offline')), null;
  if (!(await agree(member.name, cents, account))) return null;
  // An activity can have begun or ended meanwhile, and credit pays the whole sale.
  if (service.totals.left !== cents) return payOnCredit(service);
  return showPaying(service, { method: 'credit', place: 'till', cents }, () => payFor(service, { method: 'credit', cents, memberCardNo, place: 'till' }));
}

/**
 * Null if the server gives no record. A debt or limit that cannot be read as a number counts as 0,
 * and a limit of 0 sets no bound.
 */
async function accountOf(cardNo: string): Promise<Account | null> {
  const record = await memberOnServer(cardNo);
  return record && { debt: Money.yuanToCents(real(record.debt) ?? 0), limit: Money.yuanToCents(real(record.credit_limit) ?? 0) };
}

const yuan = (cents: number): string => `¥${Money.display(cents)}`;

/** The limit warns; whoever sells decides. */
function agree(name: string, cents: number, { debt, limit }: Account): Promise<boolean | undefined> {
  // With a limit of 50000 and a debt of 42000, 8000 is available: a sale of 8000 still fits, one
  // of 10000 is over by 2000. Without a limit this figure is meaningless, so isOver asks for limit
  // > 0 first.
  const available = limit - debt;
  const isOver = limit > 0 && cents > available;
  const customer = <Row label={S('wholesale.customer')}>{name}</Row>;
  const now = (
    <Row label={S('wholesale.credit_now')} color="orange">
      {yuan(cents)}
    </Row>
  );
  const owed = (
    <Row label={S('wholesale.credit_debt')} color={debt > 0 ? 'red' : undefined}>
      {yuan(debt)}
    </Row>
  );
  const free = (
    <Row label={S('wholesale.credit_available')} color="green">
      {yuan(available)}
    </Row>
  );
  const most = <Row label={S('wholesale.credit_limit')}>{yuan(limit)}</Row>;
  // Within the limit, or without one, the question shows the debt as it will be afterwards. The
  // rows on limit and available credit are left out where there is no limit.
  if (!isOver) {
    const content = (
      <>
        {customer}
        {now}
        {owed}
        {limit > 0 && most}
        {limit > 0 && free}
        <Row label={S('wholesale.credit_debt_after')} color="red">
          {yuan(debt + cents)}
        </Row>
      </>
    );
    return confirm({ title: S('wholesale.credit_confirm'), icon: <CardIcon size={28} />, content, yes: S('wholesale.credit_confirm') });
  }
  // If the debt is past the limit already, available is negative and the excess is larger than the
  // sale: a limit of 50000, a debt of 60000 and a sale of 10000 make 20000 over.
  speak(`超出信用额度，可用额度${Money.centsToYuan(available).toFixed(0)}元`);
  const content = (
    <>
      {customer}
      {now}
      {free}
      <Row label={S('wholesale.credit_over')} color="red">
        {yuan(cents - available)}
      </Row>
      {most}
      {owed}
      <p>{S('wholesale.credit_over_question')}</p>
    </>
  );
  return confirm({ title: S('wholesale.credit_over_limit'), icon: <WarningIcon size={28} />, content, yes: S('wholesale.credit_force'), danger: true });
}
