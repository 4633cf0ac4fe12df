import { database } from '../../database/database-helper';
import type { Executor, Row, Values } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import { Member } from '../../models/member';
import { given, integer, type JsonRecord, readList, real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { NetworkManager } from '../sync/network-manager';
import { callServer, type ServerAnswer, type ServerRequest } from '../sync/server-client';
import { MemberService } from './member-service';

export const memberScript = '/backend/merchant-backend/api/members.php';

/** A server that knows no pages sends the first one for ever. */
const mostPages = 10;

/** For the member scripts of the server. They know other logins than the till's too: a refused one does not end it. */
export const askMembers = (request: ServerRequest): Promise<ServerAnswer> => callServer({ ...request, keepsLogin: true });

/**
 * The first record of one of the server's lists that fits; null where none does. Throws where no answer came, and with
 * `mustBeWhole` also where the list goes on beyond what is read of it.
 */
export async function findOnServer(action: string, { pageSize, ...query }: Readonly<Record<string, string>> & { pageSize: string }, fits: (record: JsonRecord) => boolean, { mustBeWhole = false } = {}): Promise<JsonRecord | null> {
  for (let page = 1; page <= mostPages; page++) {
    const paged = { action, ...query, page_size: pageSize, pageSize, size: pageSize, page: page > 1 ? String(page) : undefined };
    const { verdict, body, message } = await askMembers({ path: memberScript, query: paged, timeouts: { connect: 5000, receive: 5000 } });
    const list = Object.values({ ...objectOf(body.data), data: body.data }).find((value): value is unknown[] => Array.isArray(value));
    if (verdict !== 'accepted' || !list) throw new Error(message);
    const found = readList(list, (record) => record, '会员').find(fits);
    if (found || list.length < Number(pageSize)) return found ?? null;
  }
  if (mustBeWhole) throw new Error(S('members.try_again'));
  return null;
}

/** The server's record of exactly this card; a search finds others too, and without a card those who have none. */
export const memberOnServer = async (cardNo: string): Promise<JsonRecord | null> =>
  cardNo ? findOnServer('list', { search: cardNo, pageSize: '50' }, ({ member_no }) => text(member_no)?.trim() === cardNo) : null;

/** What a card holds and owes. It moves at this till too, also while the server is asked. */
const figureReaders = { principal_balance: real, gift_balance: real, total_balance: real, available_points: real, total_points: real, debt: real } as const;
const figureColumns = Object.keys(figureReaders) as readonly (keyof typeof figureReaders)[];

const readers: Readonly<Record<string, (value: unknown) => number | string | null>> = {
  ...figureReaders,
  total_amount: real,
  total_times: integer,
  credit_limit: real,
  pay_password: text,
  pay_password_enabled: integer,
  tags: text,
};

const toldOf = (record: JsonRecord, columns: typeof readers = readers): Values => given(Object.fromEntries(Object.entries(columns).map(([name, read]) => [name, read(record[name])])));

/**
 * Asks the server for a card, and writes down what it holds and owes. Where the till's copy has moved since the question,
 * the answer can be older than that: the server is asked once more, and then the copy stays. Answers what is left to be
 * stored: the whole record of a card that this till doesn't know, else the record without those figures; null where the
 * server knows no such card. Throws where no answer came.
 */
export async function fetchMember(books: Executor, cardNo: string): Promise<JsonRecord | null> {
  const findCopy = async (): Promise<Row | undefined> => (await books.query(`SELECT ${figureColumns.join(', ')} FROM members WHERE member_no = ? LIMIT 1`, [cardNo]))[0];
  const isUnmoved = `member_no = ? AND ${figureColumns.map((column) => `${column} IS ?`).join(' AND ')}`;
  for (let isLast = false; ; isLast = true) {
    const before = await findCopy();
    const record = await memberOnServer(cardNo);
    if (!record || !(before ?? (await findCopy()))) return record;
    const told = { ...toldOf(record, figureReaders), updated_at: epochSeconds() };
    const isWritten = before && (await books.update('members', told, isUnmoved, [cardNo, ...figureColumns.map((column) => before[column])]));
    if (isWritten || isLast) return Object.fromEntries(Object.entries(record).filter(([name]) => !(name in figureReaders)));
  }
}

/** Brings the till's copy of a member up to what the server said, and makes one where there is none. */
export async function storeServerMember(executor: Executor, record: JsonRecord): Promise<void> {
  const known = await executor.update('members', { ...toldOf(record), updated_at: epochSeconds() }, 'member_no = ?', [text(record.member_no)]);
  if (!known) await insertMember(executor, Member.fromJson(record));
}

/** A member whom only the server knew is kept here from the first sale on: orders and histories name the row. */
export async function keepMember(member: Member): Promise<void> {
  if (!member.id || !member.memberNo) return;
  try {
    const books = await database().database();
    const [known] = await books.query('SELECT id FROM members WHERE id = ? OR member_no = ? LIMIT 1', [member.id, member.memberNo]);
    if (!known) await insertMember(books, member);
  } catch (error) {
    debugLog(`⚠️ 保存会员失败: ${errorText(error)}`);
  }
}

const insertMember = (executor: Executor, member: Member): Promise<number> => executor.insert('members', { ...Member.toJson(member), merchant_id: database().currentMerchantIdStr }, 'ignore');

/** Fetches one card's figures. Answers whether the server knows it; throws where it does not answer. */
export async function refreshCard(cardNo: string): Promise<boolean> {
  const card = cardNo.trim();
  const books = await database().database();
  const record = await fetchMember(books, card);
  if (record) await storeServerMember(books, record);
  shared(MemberService).notifySingleMemberChanged(card);
  return record !== null;
}

/** The same for whoever goes on without it: the till's copy stays as it is where the server cannot say. Answers whether it could. */
export async function refreshMembersFromCloud(cardNo: string): Promise<boolean> {
  if (!cardNo.trim() || !shared(NetworkManager).isOnline) return false;
  try {
    return await refreshCard(cardNo);
  } catch (error) {
    debugLog(`⚠️ 云端刷新会员数据失败: ${errorText(error)}`);
    return false;
  }
}
