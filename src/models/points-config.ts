import { integer, type JsonRecord, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

const isOn = (value: unknown): boolean => value === 1 || value === true || ['1', 'true'].includes((text(value) ?? '').toLowerCase());

/** How members earn points and pay with them. */
const list = {
  id: field(integer),
  earnEnabled: field(isOn, { otherwise: false }),
  /** So many yuan earn `earnPoints`. */
  earnAmount: field(real, { otherwise: 1 }),
  earnPoints: field(real, { otherwise: 1 }),
  redeemEnabled: field(isOn, { otherwise: false }),
  /** Yuan that one point is worth. */
  redeemRatio: field(real, { otherwise: 0.01 }),
  /** The share of a purchase that points may pay, in percent. */
  redeemMaxPercent: field(real, { otherwise: 50 }),
  /** Null where points last for ever. What follows is the server's to carry out. */
  pointsExpireDays: field(integer),
  signupEnabled: field(isOn, { otherwise: false }),
  signupPoints: field(integer, { otherwise: 100 }),
  birthdayEnabled: field(isOn, { otherwise: false }),
  birthdayPoints: field(integer, { otherwise: 50 }),
};

const fields = new RecordFields(list);

export interface PointsConfig extends RecordOf<typeof list> {}

export const PointsConfig = {
  /** From a row of `member_points_settings`. */
  fromJson: (map: JsonRecord): PointsConfig => fields.fromJson(map),

  /** The columns that a change writes. */
  columnsFor: (changes: Partial<PointsConfig>) => fields.columnsFor(changes),
};
