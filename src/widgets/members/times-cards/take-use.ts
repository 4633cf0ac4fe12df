import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import type { MemberTimesCard } from '../../../models/member-times-card';
import { SmsService } from '../../../services/cloud-orders/sms-service';
import { TimesCardConsumptionService } from '../../../services/members/times-cards/times-card-consumption-service';
import { printHandoverSlip } from '../../../services/printing/after-sale';
import { AuthService } from '../../../services/session/auth-service';
import { shared } from '../../../utils/registry';
import { MessageBar } from '../../shell/messages/message-bar';

/** Takes a use off a card. The cashier hears how it ended, whoever has closed the dialog meanwhile; slip and text message follow by themselves. */
export async function takeUse(member: Member, card: MemberTimesCard): Promise<'done' | 'refused' | 'unknown'> {
  const outcome = await shared(TimesCardConsumptionService).useTimesCard(member, card);
  if (outcome.state !== 'done') {
    MessageBar.show(outcome.message, { kind: outcome.state === 'refused' ? 'error' : 'warning' });
    return outcome.state;
  }
  const { remaining, no, isEarlier } = outcome;
  MessageBar.show(S(isEarlier ? 'times_cards.used_before' : 'times_cards.used_left', { count: remaining }), { kind: isEarlier ? 'warning' : 'success' });
  // Its slip would bear another number than the use.
  if (isEarlier) return 'done';
  const { name, phone } = member;
  // Printers know Chinese only.
  void printHandoverSlip({ title: '次卡消费单', items: [{ name: card.cardName, quantity: 1, unit: '次' }], payment: '次卡', member: `${name} (${phone ?? ''})`, referenceNo: no, notes: [`剩余次数: ${remaining}次`, `操作员: ${shared(AuthService).currentEmployeeName ?? ''}`] });
  void shared(SmsService).sendTimesCardNotify(card.cardName, phone ?? '', remaining);
  return 'done';
}
