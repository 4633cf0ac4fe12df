/*
 * Translates the points rules between their stored form and the text in the fields. pointsEntry
 * fills a form from the config, the form reports which entries changed, and pointsChanges turns
 * those into a partial config to store. Two things differ between the sides: expiry is a switch
 * plus days in place of a nullable number, and the ratio is a pair of numbers.
 */
import type { PointsConfig } from '../../../models/points-config';
import { pointsForYuan } from '../../../services/members/terms/points-rules';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { typedNumber } from '../../kit/typed-number';

/**
 * otherwise is what an empty field counts as. The least for redeemPoints also keeps a typed 0 from
 * becoming the divisor in pointsChanges.
 */
const numbers = {
  earnAmount: { label: 'member_management.consume_amount', least: 0.01, otherwise: 1 },
  earnPoints: { label: 'member_management.earn_points', otherwise: 1 },
  expireDays: { label: 'member_management.expiry_time', decimals: 0, least: 1, otherwise: 365 },
  redeemPoints: { label: 'member_management.points_quantity', least: 0.01, otherwise: 100 },
  redeemAmount: { label: 'member_management.deduction_amount', otherwise: 1 },
  redeemMaxPercent: { label: 'member_management.max_deduction_per_order', most: 100, otherwise: 50 },
  signupPoints: { label: 'member_management.bonus_points', decimals: 0, otherwise: 100 },
  birthdayPoints: { label: 'member_management.bonus_points', decimals: 0, otherwise: 50 },
} as const satisfies Record<string, TypedNumber>;

type PointsEntry = Record<keyof typeof numbers, string> & Pick<PointsConfig, 'earnEnabled' | 'redeemEnabled' | 'signupEnabled' | 'birthdayEnabled'> & { expires: boolean };

export type PointsForm = TypedForm<PointsEntry, typeof numbers>;

/** The rules as they are typed: so many points pay so many yuan, in place of what one of them is worth. */
export function pointsEntry(config: PointsConfig): PointsEntry {
  const { earnEnabled, redeemEnabled, signupEnabled, birthdayEnabled, pointsExpireDays } = config;
  const [redeemPoints, redeemAmount] = pointsForYuan(config);
  // Without an expiry the days field still gets 365, so a sensible number stands ready when the
  // switch is turned on.
  return {
    earnEnabled,
    redeemEnabled,
    signupEnabled,
    birthdayEnabled,
    expires: pointsExpireDays !== null,
    earnAmount: String(config.earnAmount),
    earnPoints: String(config.earnPoints),
    expireDays: String(pointsExpireDays ?? numbers.expireDays.otherwise),
    redeemPoints: String(redeemPoints),
    redeemAmount: String(redeemAmount),
    redeemMaxPercent: String(config.redeemMaxPercent),
    signupPoints: String(config.signupPoints),
    birthdayPoints: String(config.birthdayPoints),
  };
}

export const pointsForm = (config: PointsConfig): PointsForm => new TypedForm<PointsEntry, typeof numbers>(pointsEntry(config), numbers);

/** What was changed, as it is stored. */
export function pointsChanges({ entry }: PointsForm, changes: ReturnType<PointsForm['read']>): Partial<PointsConfig> {
  // The fields that exist just in the form are taken out here, so that same holds only names that
  // the config knows.
  const { expires, expireDays, redeemPoints, redeemAmount, ...same } = changes ?? {};
  // Reads the whole entry and not the changes, because a changed half of a pair needs its
  // unchanged partner. A typed 0 is kept, since ?? replaces just a missing number.
  const number = (name: keyof typeof numbers): number => typedNumber(entry[name]) ?? numbers[name].otherwise;
  const changed: Partial<PointsConfig> = { ...same };
  // Switching expiry off stores null. Days typed while it is off change nothing; they count once
  // the switch is on.
  if (expires !== undefined || (expireDays !== undefined && entry.expires)) changed.pointsExpireDays = entry.expires ? number('expireDays') : null;
  if (redeemPoints !== undefined || redeemAmount !== undefined) changed.redeemRatio = number('redeemAmount') / number('redeemPoints');
  return changed;
}
