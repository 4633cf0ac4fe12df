/*
 * Takes TimesCardSaleState through three stages with one member and one template: a doubled
 * confirm(), a balance lowered in the shop's own records, and a payment by a scanned code. The
 * order matters, since the single card sold in the first stage is the count that the second must
 * leave unchanged.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { getMembers } from '../../../services/members/member-lookups';
import { TimesCardConfigService } from '../../../services/members/times-cards/times-card-config-service';
import { PaymentConfigService } from '../../../services/payments/payment-config-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { TtsService } from '../../../services/voice/tts-service';
import { registerShared, shared } from '../../../utils/registry';
import { TimesCardSaleState } from './times-card-sale-state';

test('a second tap sells no second card, a balance that the office has lowered since pays for none, and what a code has paid is heard', async () => {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(NetworkManager).checkConnection();
  const member = (await getMembers(1, 50)).members.find(({ balance }) => balance > 100)!;
  const [template] = await shared(TimesCardConfigService).getActiveTimesCardTemplates();
  const state = new TimesCardSaleState(member);
  state.choose(template!);
  // Both calls start before either is awaited. The first sets isBusy before it first waits for
  // anything, so the second finds it set and answers false.
  expect(await Promise.all([state.confirm(), state.confirm()])).toEqual([true, false]);
  expect(control.timesApplied('add_member_times_card')).toBe(1);

  const members = control.shop().records('members');
  // The state keeps the member it was built with, whose balance was above 100, so the refusal
  // can't come from that figure.
  members.change(members.find({ member_no: member.memberNo })!, { total_balance: 79.99, principal_balance: 79.99, gift_balance: 0 });
  expect([await state.confirm(), state.error]).toEqual([false, expect.any(String)]);
  expect([control.timesApplied('add_member_times_card'), control.timesApplied('deductBalance')]).toEqual([1, 1]);

  const heard = vi.fn();
  // take() doesn't await the speech but calls it before answering 'done', so the mock can be read
  // right after charge().
  registerShared(TtsService, { speakCheckoutSuccess: heard } as unknown as TtsService);
  expect(await state.charge(template!, '134567890123456781')).toBe('done');
  expect(heard.mock.calls).toEqual([['wechat', template!.salePrice]]);
});
