/*
 * Sends additions, changes and deletions of suppliers and wholesale customers to the server, and
 * writes saved ones into this till's own table. `saveParty` and `deleteParty` only describe a
 * change; `sendChange` works it off by the rules that are registered at the end under the same
 * `kind`. Where an answer is missing, those rules compare what `look` read before and after to
 * tell whether the change took effect. `kinds` holds all that differs between the two parties, so
 * the rest of the code is shared.
 */
import { adoptServerId, localFrom } from '../../database/adopt-server-id';
import type { Transaction } from '../../database/connection';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { integer, type JsonRecord, text } from '../../models/read-json';
import { objectOf } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { type ChangeRule, changeRules, type ServerChange } from '../sync/change-rules';
import { type ChangeOutcome, sendChange } from '../sync/send-change';
import { type InventoryList, InventoryService } from './inventory-service';

/** Whom the shop buys from, and to whom its back office sells wholesale. Both lie on the server. */
export type Party = 'supplier' | 'customer';

interface PartyKind {
  list: InventoryList;
  add: string;
  update: string;
  remove: string;
  /** As the server calls its name, and as this till's copy does. */
  name: readonly [there: string, here: string];
  table: string;
  called: TextKey;
}

/**
 * Suppliers are added and updated by the same action; there only the `id` in the body tells the
 * two apart.
 */
const kinds: Readonly<Record<Party, PartyKind>> = {
  supplier: { list: 'getSuppliers', add: 'saveSupplier', update: 'saveSupplier', remove: 'deleteSupplier', name: ['supplier_name', 'supplier_name'], table: 'suppliers', called: 'inventory.suppliers.field' },
  customer: { list: 'getWholesaleCustomers', add: 'addWholesaleCustomer', update: 'updateWholesaleCustomer', remove: 'deleteWholesaleCustomer', name: ['customer_name', 'wholesaler_name'], table: 'wholesalers', called: 'wholesale.wholesale_customer' },
};

export const listOf = (party: Party): InventoryList => kinds[party].list;
/**
 * Reads the server's field name, so it fits server rows and request bodies, but not rows of the
 * local customer table, whose column is `wholesaler_name`.
 */
export const nameOf = (party: Party, record: JsonRecord): string => text(record[kinds[party].name[0]]) ?? '';

export interface PartyEntry {
  name: string;
  contact_person: string;
  phone: string;
  credit_limit?: number;
  address?: string;
}

/** Adds one, or changes the one with this id. The outcome's data has the server's "id". */
export function saveParty(party: Party, id: number | null, { name, ...entry }: PartyEntry): Promise<ChangeOutcome> {
  // Each call gets a number of its own, which `send` passes on as the idempotency key. A new party
  // has no `id` in its body, not even a null one.
  return sendChange({ no: crypto.randomUUID(), kind: 'saveParty', data: { party, id, body: { ...(id !== null && { id }), [kinds[party].name[0]]: name, ...entry } } });
}

/**
 * The name is not posted; it is kept in the body because `look` searches by it.
 */
export const deleteParty = (party: Party, id: number, name: string): Promise<ChangeOutcome> => sendChange({ no: crypto.randomUUID(), kind: 'deleteParty', data: { party, id, body: { id, [kinds[party].name[0]]: name } } });

interface PartyData {
  party: Party;
  id: number | null;
  body: JsonRecord;
}

const dataOf = ({ data }: ServerChange): PartyData => data as unknown as PartyData;

/** All that bear the name, as the server knows them. */
async function look(change: ServerChange): Promise<JsonRecord> {
  const { party, body } = dataOf(change);
  const keyword = nameOf(party, body);
  // The search may bring names that merely contain the keyword, hence the exact comparison below.
  // Only the first 100 hits are looked at.
  const { rows } = await shared(InventoryService).list(kinds[party].list, { page: 1, size: 100, keyword });
  return { rows: rows.filter((row) => nameOf(party, row) === keyword) };
}

const rowsOf = ({ rows }: JsonRecord): JsonRecord[] => (rows as unknown[]).map((row) => objectOf(row) ?? {});

/** The one that is changed, or the one that has come. */
function found(before: JsonRecord, now: JsonRecord, change: ServerChange): JsonRecord | undefined {
  const { id } = dataOf(change);
  // A new party has no id to look for, so it is the row whose id was not there before: with 4
  // before and 4 and 9 now, it is 9. An older namesake is thus not mistaken for it.
  const known = new Set(rowsOf(before).map((row) => integer(row.id)));
  return rowsOf(now).find((row) => (id === null ? !known.has(integer(row.id)) : integer(row.id) === id));
}

/** Empty fields may be missing there, and amounts may come as text. */
const isSame = (one: unknown, other: unknown): boolean => (text(one) || '0') === (text(other) || '0') || Number(one) === Number(other);

async function book(txn: Transaction, change: ServerChange, now: JsonRecord): Promise<void> {
  const { party, id: known, body } = dataOf(change);
  const { table, name: [there, here] } = kinds[party];
  // An answer has the new id; where there was none, the newest of that name has it.
  const id = known ?? integer(now.id) ?? Math.max(0, ...rowsOf({ rows: now.rows ?? [] }).map((row) => integer(row.id) ?? 0));
  // With neither an id nor rows the maximum is 0, and nothing is written.
  if (!id) return;
  // What remains after taking out the id and the server's name field goes into the table as it is,
  // so the other fields of the body must be called like its columns.
  const { id: _id, [there]: name, ...fields } = body;
  // Ids from `localFrom` on were given out here. Such a row must take the server's id before the
  // update below, which would otherwise miss it and insert the party a second time.
  const [made] = await txn.query<{ id: number }>(`SELECT id FROM ${table} WHERE ${here} = ? AND id >= ${localFrom} LIMIT 1`, [text(name)]);
  if (made) await adoptServerId(txn, table, made.id, id);
  const row = { [here]: text(name), ...(fields as Record<string, string | number>), updated_at: localTimeText() };
  if (!(await txn.update(table, row, 'id = ?', [id]))) await txn.insert(table, { id, ...row, merchant_id: database().currentMerchantIdInt ?? 0, status: 1, created_at: row.updated_at });
}

const common = {
  name: (change) => `${S(kinds[dataOf(change).party].called)} ${nameOf(dataOf(change).party, dataOf(change).body)}`,
  // A new party has no id yet, so its name stands in for it.
  target: (change) => `${dataOf(change).party} ${dataOf(change).id ?? nameOf(dataOf(change).party, dataOf(change).body)}`,
  look,
} satisfies Partial<ChangeRule>;

// Runs when the module is loaded; the kinds named above have no rules until then.
Object.assign(changeRules, {
  saveParty: {
    ...common,
    // Compares text, so the order of the fields counts too. The two parties differ here by the
    // name of their name field.
    isSame: (earlier, change) => JSON.stringify(dataOf(earlier).body) === JSON.stringify(dataOf(change).body),
    send: (change) => shared(InventoryService).post(dataOf(change).id === null ? kinds[dataOf(change).party].add : kinds[dataOf(change).party].update, dataOf(change).body, change.no),
    hasHappened(before, now, change) {
      const row = found(before, now, change);
      // Every field sent must be found again, with blank, missing and 0 taken as equal: 500
      // matches "500.00", and an empty phone matches one that is not there.
      return row !== undefined && Object.entries(dataOf(change).body).every(([field, value]) => isSame(row[field], value));
    },
    // For a new party that was not found, the empty record leaves `book` without an id, so it
    // writes nothing.
    found: (before, now, change) => found(before, now, change) ?? {},
    book,
  },
  deleteParty: {
    ...common,
    send: (change) => shared(InventoryService).post(kinds[dataOf(change).party].remove, { id: dataOf(change).id }, change.no),
    // Only the id counts: a namesake with another id may remain, and an empty list also means that
    // it is gone.
    hasHappened: (_before, now, change) => rowsOf(now).every((row) => integer(row.id) !== dataOf(change).id),
  },
} satisfies Record<string, ChangeRule>);
