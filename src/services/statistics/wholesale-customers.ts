import { database } from '../../database/database-helper';
import { containing } from '../../database/like';
import type { Member } from '../../models/member';
import { membersWhere } from '../members/member-lookups';

/** Empty for who has none: they are filed under their card. */
export const phoneOf = ({ phone, memberNo }: Pick<Member, 'phone' | 'memberNo'>): string => (!phone || phone === memberNo || phone.startsWith('WX_') ? '' : phone);

export interface CustomerFilter {
  /** A part of a name or phone, or a whole card number. */
  search: string;
  owesOnly: boolean;
}

/** The members to whom a trader sells. */
export function customersOf({ search, owesOnly }: CustomerFilter) {
  const text = search.trim();
  const part = containing(text);
  const args = [part, part, text];
  const condition = `status = 1 AND (member_name LIKE ? ESCAPE '\\' OR phone LIKE ? ESCAPE '\\' OR member_no = ?)${owesOnly ? ' AND debt > 0' : ''}`;
  return {
    async count(): Promise<number> {
      const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count FROM members WHERE ${condition}`, args);
      return row!.count;
    },
    load: (offset: number, limit: number): Promise<Member[]> => membersWhere(condition, args, offset, limit, text),
  };
}

/** What all customers owe together. */
export interface DebtTotals {
  customers: number;
  owing: number;
  /** In cents. */
  debt: number;
}

export async function readDebtTotals(): Promise<DebtTotals> {
  const [row] = await database().query<DebtTotals>('SELECT COUNT(*) AS customers, COUNT(CASE WHEN debt > 0 THEN 1 END) AS owing, TOTAL(CAST(ROUND(debt * 100) AS INTEGER)) AS debt FROM members WHERE status = 1');
  return row!;
}
