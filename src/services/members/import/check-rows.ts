/*
 * Turns the text cells of a sheet into amounts, days and levels, and collects for each row the
 * errors that keep it out and the warnings that do not. checkRows() first reads the known members,
 * the levels and the default level once, then goes through the rows in their order, with a pause
 * after each batch. One set of phones and cards lasts over all batches, so a repeat is found
 * however far apart the rows are. Nothing is written here, and what was read may be out of date by
 * the time of the import.
 */
import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { MemberLevel } from '../../../models/member-level';
import { pause } from '../../../utils/pause';
import { shared } from '../../../utils/registry';
import { PermissionService } from '../../session/permission-service';
import { MemberLevelService, readMemberLevels } from '../terms/member-level-service';
import type { SheetRow } from './member-sheet';

/** A row that was looked at: what it says, and what is to be said of it. */
export interface ImportMemberRow extends Omit<SheetRow, 'birthday'> {
  /** Yuan; null where nothing stands. */
  balanceAmount: number | null;
  /**
   * NaN where the cell could not be read; such a row has an error as well.
   */
  pointsAmount: number | null;
  /** As yyyy-MM-dd; null where nothing stands. */
  birthday: string | null;
  /**
   * The level that the row names, else the default one.
   */
  level: MemberLevel | null;
  /** With any of these it is left out. */
  errors: readonly string[];
  /**
   * The row is imported in spite of these.
   */
  warnings: readonly string[];
}

/** NaN for what is no number: "100元" may not become nothing, nor "1,5" fifteen. */
export function readAmount(text: string): number | null {
  // Spaces go wherever they stand, so "1 234" is read as 1234.
  const typed = text.replace(/[¥￥\s]/g, '');
  if (!typed || typed === '-') return null;
  // Commas must part groups of three: "1,234.50" gives 1234.5, while "1,23" and "1234,567" give
  // NaN. The pattern also keeps out "1e3", which Number() alone would read as 1000.
  return /^-?(\d+|\d{1,3}(,\d{3})+)(\.\d+)?$/.test(typed) ? Number(typed.replaceAll(',', '')) : NaN;
}

/** Undefined for what is no date. */
export function readDay(text: string): string | null | undefined {
  // Dates of zeros, such as "0000-00-00", count as an empty cell and bring no warning.
  if (!text || text === '-' || text.startsWith('0000')) return null;
  // The separators may be missing, so "19900501" is read too, and a time after a space or "T" is
  // dropped.
  const [, year, month, day] = /^(\d{4})[-/.年]?(\d{1,2})[-/.月]?(\d{1,2})日?(?:[ T].*)?$/.exec(text) ?? [];
  // In UTC, since toISOString() answers in UTC: a local midnight could come out as the day before.
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  // A day that its month lacks runs over: 1990-02-30 becomes 2 March, the month no longer agrees,
  // and the answer is undefined. The year is tested first because toISOString() throws on the
  // invalid date that a failed match leaves.
  return year && date.getUTCMonth() === Number(month) - 1 ? date.toISOString().slice(0, 10) : undefined;
}

/** A balance and points are money: whoever may only add members cannot bring them in. */
export function rightFault({ balanceAmount, pointsAmount }: Pick<ImportMemberRow, 'balanceAmount' | 'pointsAmount'>): string | null {
  // Asked here and again when a new member is brought in, since the rights may have changed in
  // between. Null and 0 need no right, a negative amount does. Where both rights are lacking, only
  // the balance is told.
  const { canRechargeMember, canManagePoints } = shared(PermissionService);
  if (balanceAmount && !canRechargeMember) return S('member_management.import_no_right', { field: S('member.balance'), right: S('rights.recharge') });
  return pointsAmount && !canManagePoints ? S('member_management.import_no_right', { field: S('member.points'), right: S('rights.points') }) : null;
}

/** So few that no frame has to wait. */
const checkedAtOnce = 500;

/**
 * Ids of members by phone and by card number. An empty text is never a key.
 */
interface KnownMembers {
  byPhone: ReadonlyMap<string, number>;
  byCard: ReadonlyMap<string, number>;
}

/** Looks at all rows before any is imported. */
export async function checkRows(rows: readonly SheetRow[]): Promise<ImportMemberRow[]> {
  const [known, levels, usual] = await Promise.all([findKnown(rows), readMemberLevels(), shared(MemberLevelService).getDefaultLevel()]);
  // Trimmed, so that a stray space in the name of a level does not make it unknown.
  const byName = new Map(levels.map((level) => [level.levelName.trim(), level]));
  // Holds phones and cards together; the words "phone" and "card" in front keep a card number from
  // clashing with an equal phone number.
  const seen = new Set<string>();
  const check = (row: SheetRow): ImportMemberRow => {
    const { phone, cardNo, levelName } = row;
    const values = { balanceAmount: readAmount(row.balance), pointsAmount: readAmount(row.points), birthday: readDay(row.birthday) };
    const [ofPhone, ofCard] = [known.byPhone.get(phone), known.byCard.get(cardNo)];
    // One match is enough: the row then changes that member instead of adding one.
    const isKnown = ofPhone !== undefined || ofCard !== undefined;
    /** Whether an earlier row has the same. */
    const isTwice = (text: string): boolean => text !== '' && seen.size === seen.add(text).size;
    // Asking also remembers the value, so both questions are put for each row before the list
    // below. Inside its conditions a short-circuit would skip some, and a later repeat would go
    // unnoticed. An empty cell stays an empty text and is never a repeat.
    const isPhoneTwice = isTwice(phone && `phone ${phone}`);
    const isCardTwice = isTwice(cardNo && `card ${cardNo}`);

    // Rules that do not apply leave a falsy entry, which said() drops. A repeat counts against the
    // later row, and only where nobody has the number yet, as two rows may both change a known
    // member. Rights to money matter for new members alone, because known ones keep their balance
    // and points.
    const errors = [
      !phone && !cardNo && S('member_management.import_key_missing'),
      phone && !/^\d{11}$/.test(phone) && S('member_management.import_phone_wrong'),
      ofPhone === undefined && isPhoneTwice && S('member_management.import_phone_twice'),
      ofCard === undefined && isCardTwice && S('member_management.import_card_twice'),
      // Money moves by the card's number: it would go from one to the other.
      ofPhone !== undefined && ofCard !== undefined && ofPhone !== ofCard && S('member_management.import_two_members'),
      Number.isNaN(values.balanceAmount) && unreadable(S('member.balance'), row.balance),
      Number.isNaN(values.pointsAmount) && unreadable(S('member.points'), row.points),
      !isKnown && rightFault(values),
    ];
    const level = byName.get(levelName) ?? usual;
    // An unreadable birthday is worth a warning only: the row goes on with null in its place.
    const warnings = [
      values.birthday === undefined && unreadable(S('member_management.birthday_label'), row.birthday),
      ofPhone !== undefined && S('member_management.import_phone_known'),
      ofCard !== undefined && S('member_management.import_card_known'),
      isKnown && (values.balanceAmount !== null || values.pointsAmount !== null || levelName) && S('member_management.import_money_stays'),
      !isKnown && levelName && !byName.has(levelName) && S('member_management.import_level_unknown', { name: levelName }),
    ];
    // The order matters: the values read replace the birthday text of the sheet, and null then
    // replaces undefined.
    return { ...row, ...values, birthday: values.birthday ?? null, level, errors: said(errors), warnings: said(warnings) };
  };
  const checked: ImportMemberRow[] = [];
  for (let first = 0; first < rows.length; first += checkedAtOnce) {
    for (const row of rows.slice(first, first + checkedAtOnce)) checked.push(check(row));
    // Gives waiting work such as drawing its turn, so a long sheet does not freeze the window.
    await pause();
  }
  return checked;
}

/**
 * Narrows the type too, so the callers get plain strings.
 */
const said = (texts: readonly (string | false | null | undefined)[]): string[] => texts.filter((text): text is string => !!text);

const unreadable = (field: string, text: string): string => S('member_management.import_value_wrong', { field, text });

/** The active members that the rows name. */
async function findKnown(rows: readonly SheetRow[]): Promise<KnownMembers> {
  // All numbers travel as one JSON text that json_each() unpacks, so a long sheet does not run
  // into SQLite's limit on bound parameters.
  const list = (field: 'phone' | 'cardNo'): string => JSON.stringify(rows.map((row) => row[field]).filter(Boolean));
  const found = await database().query<{ id: number; phone: string | null; member_no: string | null }>(
    `SELECT id, phone, member_no FROM members WHERE status = 1 AND ${database().getMerchantIdWhereClause()}
       AND id IN (SELECT id FROM members WHERE phone IN (SELECT value FROM json_each(?)) UNION SELECT id FROM members WHERE member_no IN (SELECT value FROM json_each(?)))`,
    [...database().getMerchantIdWhereArgs(), list('phone'), list('cardNo')],
  );
  // Members without a phone or card are left out. Under an empty key they would all pass for the
  // member of each row whose cell is empty.
  const by = (column: 'phone' | 'member_no') => new Map(found.flatMap(({ id, [column]: key }) => (key ? [[key, id] as const] : [])));
  return { byPhone: by('phone'), byCard: by('member_no') };
}
