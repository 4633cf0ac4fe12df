import { matchHeaders } from '../../../utils/match-headers';

/** What a table of members can hold, each by the names that people give it, in lower case. */
const fieldNames = {
  cardNo: ['卡号', '会员卡号', '会员号', '编号', 'card', 'cardno', 'member_no'],
  name: ['姓名', '名称', '会员姓名', '名字', 'name', 'member_name'],
  phone: ['手机', '手机号', '电话', '联系电话', 'phone', 'mobile', 'tel'],
  levelName: ['等级', '会员等级', '级别', 'level', 'vip'],
  balance: ['余额', '账户余额', '储值余额', 'balance'],
  points: ['积分', '会员积分', 'points', 'score'],
  gender: ['性别', 'gender', 'sex'],
  birthday: ['生日', '出生日期', 'birthday', 'birth'],
  address: ['地址', '联系地址', 'address'],
  remarks: ['备注', '说明', 'remarks', 'note', 'memo'],
} as const;

export type MemberField = keyof typeof fieldNames;

/** A row as it was written; what is missing is an empty text. */
export interface SheetRow extends Record<MemberField, string> {
  /** As the user sees it there, the head being row 1. */
  rowNumber: number;
}

type Table = readonly (readonly string[])[];
type Columns = Partial<Record<MemberField, number>>;

/** A bonus is no balance of the member's own, and no field here takes it; but a balance can hold one: "余额(含赠送)". */
const isBonus = (header: string): boolean => /赠送|gift|bonus/i.test(header.replace(/(?<!不包?)含赠送|[+＋]\s*赠送/g, ''));

const columnsOf = (headers: readonly string[]): Columns => matchHeaders(headers.map((header) => (isBonus(header) ? '' : header)), fieldNames);

/** The rows of a sheet below its head; blank ones are left out. */
export const readSheetRows = ([headers = [], ...rows]: Table): SheetRow[] => rowsOf(rows, columnsOf(headers));

/** Numbers can be written in wide digits, which no scanner knows. */
const read = (field: MemberField, text: string): string => (numbers.has(field) ? text.normalize('NFKC') : text);
const numbers: ReadonlySet<MemberField> = new Set(['cardNo', 'phone', 'balance', 'points', 'birthday']);

function rowsOf(rows: Table, columns: Columns): SheetRow[] {
  return rows.flatMap((cells, place) => {
    if (!cells.some((cell) => cell.trim())) return [];
    const texts = (Object.keys(fieldNames) as MemberField[]).map((field) => [field, read(field, cells[columns[field] ?? -1]?.trim() ?? '')]);
    return [{ ...(Object.fromEntries(texts) as Record<MemberField, string>), rowNumber: place + 2 }];
  });
}

const serverKeys: Readonly<Record<string, MemberField>> = { card_no: 'cardNo', name: 'name', phone: 'phone', level_name: 'levelName', balance: 'balance', points: 'points', gender: 'gender', birthday: 'birthday', address: 'address', remarks: 'remarks' };

const headWords = /卡号|姓名|手机|等级|余额|积分|会员/;

/** What the server has read: it may say which column holds what, and may take the head for a row. */
export function readServerTable(headers: readonly string[], rows: Table, mapping: Readonly<Record<string, unknown>>): SheetRow[] {
  const told = Object.entries(mapping).flatMap(([column, key]) => {
    const field = serverKeys[String(key)];
    return field && /^\d+$/.test(column) ? [[field, Number(column)] as const] : [];
  });
  if (told.length) return rowsOf(rows, Object.fromEntries(told));
  const [first] = rows;
  return first && first.filter((cell) => headWords.test(cell)).length >= 2 ? readSheetRows(rows) : rowsOf(rows, columnsOf(headers));
}
