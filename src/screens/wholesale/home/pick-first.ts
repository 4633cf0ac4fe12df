/*
 * Hands the cart over for sorting before it is paid, then prints the slip for it. Goods still
 * being looked up are waited for first, and an empty cart or a missing customer ends the attempt
 * with a message. Only a cart that was stored leads on to printing, which runs on its own and
 * reports its own outcome.
 */
import { S } from '../../../l10n/localization-service';
import type { SaleService } from '../../../services/cart/sale-service';
import { tell } from '../../../services/shell/notices';
import { type HandedOver, handToSorting, printSortingSlip } from '../../../services/sorting/hand-to-sorting';
import type { GoodsToPick } from '../../../services/sorting/sorting-slip';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { tellReturned } from '../../../widgets/cart/hold-sale';
import { lookUpsOf } from '../../../widgets/cart/look-ups';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { selectMember } from '../../../widgets/members/choose-member';
import { speak } from '../../../widgets/wholesale/voice';

/**
 * Shared by all callers. It covers the handing over but not the printing, so a slow printer does
 * not block the next cart.
 */
let isHanding = false;

/** Hands the cart to those who pick and weigh the goods; it is paid for afterwards. A second tap asks for nothing. */
export async function pickFirst(service: SaleService): Promise<void> {
  if (isHanding) return;
  isHanding = true;
  // Reset on failure too; otherwise one error would make every later tap do nothing.
  await handOver(service).finally(() => (isHanding = false));
}

async function handOver(service: SaleService): Promise<void> {
  await lookUpsOf(service).whenReady();
  if (service.isEmpty) return speak('购物车为空'), tillMessages.center(S('cashier.cart_empty'), 'orange');
  const { member } = service.sale;
  if (!member) {
    speak('请先选择客户');
    tillMessages.center(S('wholesale.choose_customer_first'), 'orange');
    // Choosing a customer does not hand the cart over; that takes another tap.
    return void (await selectMember(service));
  }
  // On a full disk not even the cart can be written.
  const handed = await handToSorting(service, member, tellReturned).catch((error: unknown): HandedOver => {
    debugLog(`❌ [分拣] 未加入分拣: ${errorText(error)}`);
    return { state: 'failed' };
  });
  if (handed.state === 'busy') tillMessages.center(S('cashier.paying_wait'), 'orange');
  if (handed.state === 'failed') {
    speak('加入分拣失败');
    tillMessages.error(S('wholesale.not_handed_over'));
  }
  if (handed.state !== 'stored') return;
  tillMessages.success(S('wholesale.handed_over'));
  // The next customer does not wait for the printer.
  void print(handed.goods);
}

async function print(goods: GoodsToPick): Promise<void> {
  const { state } = await printSortingSlip(goods);
  speak(state === 'printed' ? '已加入分拣队列，小票已打印' : '已加入分拣队列，小票未打印');
  // The action prints the same goods again and does not hand them over a second time.
  if (state !== 'printed') tell(S('wholesale.slip_not_printed'), { kind: 'warning', topic: 'sorting slip', action: { text: S('wholesale.print_slip'), run: () => print(goods) } });
}
