/*
 * Runs refundOrder against a test shop and checks which questions come before the refund dialog
 * opens. One order, the sale of a times card, goes through all the cases in turn: card untouched,
 * used elsewhere, usage not to be looked up, and order from another channel. The cases build on
 * each other's changes, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { speakChinese } from '../../../../test/chinese';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { getMembers } from '../../../services/members/member-lookups';
import { newMoveNo } from '../../../services/members/money/member-figures';
import { TimesCardConfigService } from '../../../services/members/times-cards/times-card-config-service';
import { TimesCardConsumptionService } from '../../../services/members/times-cards/times-card-consumption-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { navigator } from '../../shell/layers/navigator';
import { refundOrder } from './refund-order';

// Vitest lifts this above the imports, so the modules under test already get the short waits. The
// rest of the module stays real.
vi.mock('../../../services/payments/channel-times', async (load) => ({ ...(await load<object>()), laterWaits: Array.from({ length: 100 }, () => 0.05) }));

/** Begins a refund, and says yes to whatever is asked before its dialog opens: answers those questions. */
async function questionsBefore(id: number): Promise<string[]> {
  const asked: string[] = [];
  // Not awaited yet: refundOrder ends after its dialogs are closed, which is the task of the loop
  // below.
  const refunded = refundOrder(id);
  for (;;) {
    await expect.poll(() => navigator().top?.name).toMatch(/^(ConfirmDialog|RefundDialog)$/);
    const { name, asked: question, close } = navigator().top!;
    // A question gets true. The refund dialog gets undefined, which counts as no decision, so
    // nothing is refunded and the same order can be used again.
    close(name === 'ConfirmDialog' || undefined);
    if (name === 'RefundDialog') return refunded.then(() => asked);
    asked.push((question!.props as { content: string }).content);
  }
}

test('what other tills may have refunded, or have used, is asked about first', async () => {
  const control = await openShop();
  speakChinese();
  await download();
  await shared(NetworkManager).checkConnection();
  const { members: [member] } = await getMembers(1, 1);
  const [template] = await shared(TimesCardConfigService).getActiveTimesCardTemplates();
  const no = newMoveNo('TC');
  expect(await shared(TimesCardConsumptionService).purchaseTimesCard({ member: member!, template: template!, method: 'cash' }, no)).toEqual({ state: 'done' });
  const [{ id } = {}] = await database().query<{ id: number }>('SELECT id FROM orders WHERE order_no = ?', [no]);
  expect(await questionsBefore(id!)).toEqual([]);

  const cards = control.shop().records('member_times_cards');
  // 27 of 30 remaining makes the 3 used that the question must name.
  cards.change(cards.find({ card_no: no })!, { remaining_times: 27 });
  expect(await questionsBefore(id!)).toEqual([expect.stringContaining('已用 3 次，共 30 次')]);
  // The lookup now fails, so the question must come even with 0 uses, with a second line about
  // this till's own data.
  control.fail('drop', { action: 'get_member_times_cards' });
  expect(await questionsBefore(id!)).toEqual([expect.stringMatching(/已用 0 次.*\n.*本机/)]);

  await database().update('orders', { order_type: 'miniprogram', order_no: 'M1' }, 'id = ?', [id!]);
  expect(await questionsBefore(id!)).toEqual([expect.stringContaining('其他收银机')]);
  // Answering no must end the refund without its dialog ever opening.
  const refunded = refundOrder(id!);
  await expect.poll(() => navigator().top?.name).toBe('ConfirmDialog');
  navigator().top!.close(false);
  await refunded;
  expect(navigator().top).toBeUndefined();
});
