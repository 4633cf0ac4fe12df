import { integer, type JsonRecord, real, text } from './read-json';

/** How members earn points and pay with them. */
export interface PointsConfig {
  id: number | null;
  earnEnabled: boolean;
  /** So many yuan earn `earnPoints`. */
  earnAmount: number;
  earnPoints: number;
  redeemEnabled: boolean;
  /** Yuan that one point is worth. */
  redeemRatio: number;
  /** The share of a purchase that points may pay, in percent. */
  redeemMaxPercent: number;
}

const isOn = (value: unknown): boolean => value === 1 || value === true || ['1', 'true'].includes((text(value) ?? '').toLowerCase());

export const PointsConfig = {
  /** From a row of `member_points_settings`. */
  fromJson: (map: JsonRecord): PointsConfig => ({
    id: integer(map.id),
    earnEnabled: isOn(map.earn_enabled),
    earnAmount: real(map.earn_amount) ?? 1,
    earnPoints: real(map.earn_points) ?? 1,
    redeemEnabled: isOn(map.redeem_enabled),
    redeemRatio: real(map.redeem_ratio) ?? 0.01,
    redeemMaxPercent: real(map.redeem_max_percent) ?? 50,
  }),
};
