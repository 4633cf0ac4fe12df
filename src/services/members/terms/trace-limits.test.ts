/*
 * Calls traceLimits with four cases on a started till, then reads the checkout log back from disk.
 * Each case leaves by another exit, so the four closing lines show which branch was taken and in
 * what order.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startTill } from '../../../../test/till';
import { Member } from '../../../models/member';
import { MemberLevel } from '../../../models/member-level';
import { localDateText } from '../../../utils/local-time';
import { traceLimits } from './trace-limits';

test('what a level lets a card pay can be followed in the log of the checkout', async () => {
  const { data } = await startTill();
  const member = Member.fromJson({ id: 7, level_id: 2, status: 1 });
  const level = MemberLevel.fromJson({ level_name: '金卡', consumption_limit_enabled: 1, single_limit_amount: 100, daily_free_times: 3, limit_period: 'weekly' });
  traceLimits({ ...member, levelId: null }, null, 100, 0);
  // One cent over the limit of 100 yuan, which is 10,000 cents.
  traceLimits(member, level, 10_001, 0);
  traceLimits(member, level, 1250, 3);
  traceLimits(member, level, 1250, 2);
  // Clock times and "(+…ms)" differ from run to run, so both are cut before lines are compared.
  const log = () => readFileSync(join(data, `documents/logs/checkout_${localDateText()}.log`), 'utf8').replaceAll(/\[[\d:.]+\] | \(\+\d+ms\)/g, '').trim().split('\n');
  const ends = ['会员无等级，跳过检查', '超出单次限额', '超出周期消费次数限制', '[checkConsumptionLimit] 检查通过'];
  // Polled, because lines may reach the disk after the calls return.
  await expect.poll(() => log().filter((line) => ends.some((end) => line.endsWith(end)))).toEqual(['[步骤] 会员无等级，跳过检查', '[警告] 超出单次限额', '[警告] 超出周期消费次数限制', '[步骤] [checkConsumptionLimit] 检查通过']);
  expect(log()).toContain('[数据] 参数: member.id=7, member.levelId=2, amount=12.5');
});
