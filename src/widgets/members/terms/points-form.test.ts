/*
 * Checks that typed points rules come back as nothing but the stored values they change, and that
 * a stored ratio is shown as a pair of readable numbers.
 */
import { expect, test } from 'vitest';
import { PointsConfig } from '../../../models/points-config';
import { pointsChanges, pointsEntry, pointsForm } from './points-form';

const stored = { earn_enabled: '1', earn_amount: 10, redeem_enabled: 1, redeem_ratio: 0.03, points_expire_days: 180 };

// A text as outcome names the field that is refused. With 100 points for 3 yuan stored, typing 6
// gives 6 / 100 = 0.06; an emptied points field counts as 100, so 2 yuan give 0.02.
test.each([
  [{}, {}],
  [{ redeemAmount: '6' }, { redeemRatio: 0.06 }],
  [{ redeemPoints: '', redeemAmount: '2' }, { redeemRatio: 0.02 }],
  [{ expires: false }, { pointsExpireDays: null }],
  [{ expireDays: '30', earnEnabled: false }, { pointsExpireDays: 30, earnEnabled: false }],
  [{ earnAmount: '0' }, 'earnAmount'],
  [{ expireDays: '30.5' }, 'expireDays'],
])('of the points rules, %j changes %j and nothing else', (typed, outcome) => {
  const form = pointsForm(PointsConfig.fromJson(stored));
  form.set(typed);
  const changes = form.read();
  expect(changes ? pointsChanges(form, changes) : form.fault?.field).toEqual(outcome);
});

test('what points are worth is shown as it was typed', () => {
  const shown = (redeem_ratio: number) => {
    const { redeemPoints, redeemAmount } = pointsEntry(PointsConfig.fromJson({ redeem_ratio }));
    return `${redeemPoints} = ${redeemAmount}`;
  };
  expect([0.02, 0.01, 0.03, 0.015, 0].map(shown)).toEqual(['50 = 1', '100 = 1', '100 = 3', '100 = 1.5', '100 = 1']);
});
