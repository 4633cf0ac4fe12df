/*
 * Tests how a draft of a promotion is checked, saved and edited again, against a demo server whose
 * records can be read and changed directly. Most of the saving tests store an offer, reopen it as
 * a new draft and compare the server's record after the next save. Others change the record behind
 * an open draft or lose an answer, to see which fields a save sends. The rest look at fault alone,
 * which is null when a draft may be saved.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../demo/control';
import { speakChinese } from '../../../test/chinese';
import { openShop } from '../../../test/shop';
import { MarketingActivityService } from '../../services/promotions/marketing-activity-service';
import { shared } from '../../utils/registry';
import { ActivityDraft } from './activity-draft';

let server: Control;
// A new shop for each test keeps records of the same name apart. The void keeps the hook from
// returning a value, as Vitest would run a returned function as cleanup.
beforeEach(async () => void (server = await openShop()));

/**
 * Looks the record up anew at each call, so that an expectation sees the state after the last
 * save.
 */
const stored = () => server.shop().records('promotions').find({ promotion_name: '周中满减' })!;
/**
 * Reads the offer back through the service, so a draft starts from what was stored and not from
 * what an earlier draft remembers.
 */
const edited = async (): Promise<ActivityDraft> => {
  const activity = (await shared(MarketingActivityService).readActivities()).find(({ name }) => name === '周中满减')!;
  return new ActivityDraft(activity.type, activity);
};

test('an offer from Monday to Friday keeps its days and steps through every edit', async () => {
  const draft = new ActivityDraft('full_reduction');
  // The blanks around the name must be gone when it is saved, or stored would not find the record.
  draft.setName(' 周中满减 ');
  // A new draft has all seven days on, so switching off Sunday (0) and Saturday (6) leaves 1 to 5.
  for (const day of [0, 6]) draft.toggleDay(day);
  expect([draft.fault, await draft.save()]).toEqual([null, true]);
  // These figures were never typed: they are what a new draft of this type starts with.
  expect(stored().promotion_rule).toMatchObject({ levels: [{ threshold: 100, reduction: 10 }] });

  const second = await edited();
  second.setTime('end', new Date(2031, 0, 1));
  second.setText('threshold', '200');
  second.setText('reduction', '30');
  expect(await second.save()).toBe(true);
  const third = await edited();
  third.setText('priority', '3');
  // A limit of 0 means none, and is stored as null.
  third.setText('usageLimit', '0');
  expect([third.fault, await third.save()]).toEqual([null, true]);
  expect(stored()).toMatchObject({ end_time: expect.stringContaining('2031-01-01'), promotion_rule: { priority: 3, usageLimit: null } });
  // The third draft touched neither the step nor the days, so the values of the earlier saves have
  // to come through unchanged.
  expect((stored().promotion_rule as { levels: unknown }).levels).toEqual([{ threshold: 200, reduction: 30 }]);
  expect(JSON.parse(String(stored().recurring_config))).toEqual({ days_of_week: [1, 2, 3, 4, 5] });
});

test('what the office has changed since an offer was opened stays, but for what was changed here too', async () => {
  const draft = new ActivityDraft('discount');
  draft.setName('周中满减');
  expect(await draft.save()).toBe(true);
  // Both drafts are opened before the office's change below, so each holds outdated values.
  const [urgent, cheaper] = [await edited(), await edited()];
  const rule = { ...(stored().promotion_rule as object), discountRate: 9, productScope: 'specific', selectedProducts: [1] };
  server.shop().records('promotions').change(stored(), { end_time: '2032-05-01 00:00:00', promotion_rule: JSON.stringify(rule) });

  // Only the priority was edited here, so the office's end time, rate and product choice must
  // survive this save.
  urgent.setText('priority', '3');
  expect(await urgent.save()).toBe(true);
  expect(stored()).toMatchObject({ end_time: '2032-05-01 00:00:00', promotion_rule: { ...rule, priority: 3 } });
  // The office has heeded an attempt without an answer: what is taken back then has to go there too.
  cheaper.setText('discountRate', '7');
  cheaper.setText('minAmount', '50');
  // Drops the answer to one PUT, so the save reports failure although the server has taken the
  // minimum of 50.
  server.fail('lose-answer', { path: 'marketing.php', when: ({ method }) => method === 'PUT', times: 1 });
  expect(await cheaper.save()).toBe(false);
  // Back at the value the draft was opened with. Comparing with that alone would find no change
  // and leave the 50 on the server.
  cheaper.setText('minAmount', '0');
  expect(await cheaper.save()).toBe(true);
  expect(stored()).toMatchObject({ end_time: '2032-05-01 00:00:00', promotion_rule: { ...rule, priority: 3, discountRate: 7 } });
});

test('each step is listed before the next one is typed, and half a step is asked for', async () => {
  const draft = new ActivityDraft('full_reduction');
  draft.setName('周中满减');
  // Fills both boxes and answers which of them is at fault, or undefined if neither is.
  const typed = (threshold: string, reduction: string): string | undefined => {
    draft.setText('threshold', threshold);
    draft.setText('reduction', reduction);
    return draft.fault?.field;
  };
  // The third pair repeats the threshold 200, so it replaces the reduction of 15 with 20 and
  // leaves two steps, not three.
  for (const [threshold, reduction] of [['200', '15'], ['300', '30'], ['200', '20']] as const) {
    expect(typed(threshold, reduction)).toBeUndefined();
    draft.addPair();
  }
  // A threshold alone asks for its reduction and the other way round. Two empty boxes are fine
  // here, as steps are already listed.
  expect([typed('500', ''), typed('', '40'), typed('', '')]).toEqual(['reduction', 'threshold', undefined]);
  expect(await draft.save()).toBe(true);
  const steps = [{ threshold: 200, reduction: 20 }, { threshold: 300, reduction: 30 }];
  expect(stored().promotion_rule).toMatchObject({ levels: steps });
  const second = await edited();
  // The loop relies on removeStep leaving the array being walked alone: cutting it in place would
  // skip the second of the two steps.
  for (const step of second.steps) second.removeStep(step);
  expect(second.fault?.field).toBe('threshold');
});

test('an offer for some members is not one for all, and asks which', () => {
  const draft = new ActivityDraft('discount');
  draft.setName('金卡');
  draft.toggleMembers('level');
  // Choosing a level takes the place of all members, but is a fault until some level is picked.
  expect([draft.scope.memberScope, draft.fault]).toEqual([['level'], expect.anything()]);
  draft.setScope({ selectedMemberLevels: [3] });
  expect(draft.fault).toBeNull();
  // The level gives way once all is chosen, while non-members may stand beside it.
  draft.toggleMembers('non_member');
  draft.toggleMembers('all');
  expect(draft.scope.memberScope).toEqual(['non_member', 'all']);
  // Switches off both remaining groups; an offer for nobody is a fault.
  for (const group of draft.scope.memberScope) draft.toggleMembers(group);
  expect(draft.fault).not.toBeNull();
  draft.toggleMembers('all');
  // Specific products with none selected are a fault in the same way.
  draft.setScope({ productScope: 'specific' });
  expect(draft.fault).not.toBeNull();
});

test('a number that can give the shop away, or cannot be read, is named and not saved', () => {
  speakChinese();
  // The name is filled in so that its absence cannot be the fault reported. The answer is the
  // message, which the expectations search for the field's Chinese name.
  const faults = (type: string, texts: Parameters<ActivityDraft['setText']>[]): string | null => {
    const draft = new ActivityDraft(type);
    draft.setName('x');
    for (const [field, text] of texts) draft.setText(field, text);
    return draft.fault?.message ?? null;
  };
  // Rates of 9 and 7 pass in the tests above; 0 and 85 lie outside what is accepted.
  expect(faults('discount', [['discountRate', '0']])).toContain('折扣');
  expect(faults('discount', [['discountRate', '85']])).toContain('折扣');
  expect(faults('combo', [])).toContain('套餐价格');
  // A count of items has to be whole, and '1,5' below is not readable as a number.
  expect(faults('n_items_m_yuan', [['itemCount', '2.5']])).toContain('件数');
  expect(faults('full_reduction', [['minAmount', '1,5']])).toContain('最低消费');
  expect(faults('full_reduction', [])).toBeNull();
});

test('an offer for no day of the week is no offer for all of them', () => {
  const draft = new ActivityDraft('discount');
  draft.setName('x');
  // A name alone makes a draft touched, and the starting values of a discount need no correction.
  expect([draft.isTouched, draft.fault]).toEqual([true, null]);
  // Switches off all seven days, after which the draft must report a fault instead of falling back
  // to every day.
  for (const day of draft.days) draft.toggleDay(day);
  expect(draft.fault).not.toBeNull();
});
