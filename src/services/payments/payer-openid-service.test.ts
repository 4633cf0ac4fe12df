/*
 * Runs the lookup of a payer against the demo shop: codes that it resolves, one that it turns down
 * by its first digits, then a failing and a refusing back-end. The service is shared and remembers
 * a refusal, so the order counts: what starts the rest comes last.
 */
import { expect, test } from 'vitest';
import { demoMerchant } from '../../../demo/server';
import { openShop } from '../../../test/shop';
import { shared } from '../../utils/registry';
import { PayerOpenidService } from './payer-openid-service';

test('names the member behind a WeChat code, and asks no more for a while where the merchant has no channel', async () => {
  const control = await openShop();
  const ask = (code: string) => shared(PayerOpenidService).getOpenidByAuthCode(code, demoMerchant.merchantId);
  const [known] = control.shop().records('members').all();
  expect(await ask(`13${known!.phone}12341`)).toMatchObject({ success: true, openid: expect.any(String), member: { id: known!.id, memberNo: known!.member_no } });
  expect(await ask('130000000000000001')).toMatchObject({ success: true, member: null });
  expect(await ask('280000000000000001')).toMatchObject({ success: false, message: '仅支持微信付款码获取openid' });

  const asked = () => control.requests.filter(({ action }) => action === 'get-openid').length;
  const before = asked();
  control.fail({ status: 500 }, { action: 'get-openid', times: 1 });
  expect(await ask('130000000000000001')).toMatchObject({ success: false, message: '获取openid异常: HTTP 500' });
  control.fail({ status: 200, body: { success: false, message: '商户未配置支付通道' } }, { action: 'get-openid' });
  for (let time = 0; time < 3; time++) expect(await ask('130000000000000001')).toMatchObject({ success: false, message: '商户未配置支付通道' });
  // Two requests for four calls: HTTP 500 starts no rest, so the first call of the loop still
  // asks. Its refusal contains 未配置, and the other two repeat it from memory.
  expect(asked() - before).toBe(2);
});
