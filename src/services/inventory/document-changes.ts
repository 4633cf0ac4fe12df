import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import { type JsonRecord, text } from '../../models/read-json';
import { askForEach } from '../../utils/ask-for-each';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { PermissionService } from '../session/permission-service';
import { type ChangeRule, changeRules, type Obstacle, type ServerChange } from '../sync/change-rules';
import { type ChangeOutcome, sendChange } from '../sync/send-change';
import { isStockAwaited } from '../sync/unsent-stock';
import { approvedText, calledOf, type DocumentKind, documentKinds, type DocumentLine, type DocumentType, facts, idOf, linesOf, partyOf, statusOf } from './document-kinds';
import { forgetInbound, goodsIn } from './goods-in';
import { InventoryService, RefusedReading } from './inventory-service';

/** What is known of a document before it is changed: the server's id and number, and how to name it to people. */
export interface StoredDocument {
  id: number;
  number: string;
  /** Its lines as they stood there when somebody began to change them: what others have written since is not written over. */
  opened?: readonly DocumentLine[];
}

export interface DocumentData {
  type: DocumentType;
  stored: StoredDocument | null;
  /** As it is sent. */
  body: JsonRecord;
  /** What follows here when it has happened, as the batches of an inbound. */
  here: JsonRecord;
  [key: string]: unknown;
}

/** Adds a document, or changes one that is not approved. Answers the server's data: "id" and the number. */
export const saveDocument = (no: string, type: DocumentType, stored: StoredDocument | null, body: JsonRecord, here: JsonRecord = {}): Promise<ChangeOutcome> =>
  changeDocument(no, stored ? 'updateDocument' : 'addDocument', { type, stored, body, here });

export const approveDocument = (no: string, type: DocumentType, stored: StoredDocument): Promise<ChangeOutcome> =>
  changeDocument(no, 'approveDocument', { type, stored, body: { ...keyOf(documentKinds[type], stored), status: 'approved' }, here: {} });

export const deleteDocument = (no: string, type: DocumentType, stored: StoredDocument): Promise<ChangeOutcome> =>
  changeDocument(no, 'deleteDocument', { type, stored, body: { id: stored.id }, here: {} });

async function changeDocument(no: string, kind: string, data: DocumentData): Promise<ChangeOutcome> {
  const { right, name } = documentKinds[data.type].right;
  if (!shared(PermissionService).hasPosPermission(...right)) return { state: 'refused', message: S('rights.missing', { right: S(name) }) };
  return sendChange({ no, kind, data });
}

/** What follows here, in the transaction that ends the change of a document: a row for each kind that does something. */
const documentBookings: Partial<Record<DocumentType, (txn: Executor, data: DocumentData, now: JsonRecord) => Promise<void>>> = { purchase_inbound: goodsIn };

const dataOf = ({ data }: ServerChange): DocumentData => data as DocumentData;
const kindOf = (change: ServerChange): DocumentKind => documentKinds[dataOf(change).type];
const keyOf = ({ key }: DocumentKind, { id, number }: StoredDocument): JsonRecord => (key === 'id' ? { id } : { loss_no: number });

const nameOf = (change: ServerChange): string => {
  const { stored, body } = dataOf(change);
  return [calledOf(dataOf(change).type), stored?.number || text(body.supplier_name) || ''].filter(Boolean).join(' ');
};

const common = {
  name: nameOf,
  right: (change: ServerChange) => kindOf(change).right,
  // Another delivery of the same day is not the one whose answer was lost.
  isSame: (earlier: ServerChange, change: ServerChange) => JSON.stringify(dataOf(earlier).body) === JSON.stringify(dataOf(change).body),
  // One after another: the next document of a kind is numbered by the server after this one.
  target: (change: ServerChange) => `${dataOf(change).type} ${dataOf(change).stored?.id ?? 'new'}`,
  book: (txn, change, now) => documentBookings[dataOf(change).type]?.(txn, dataOf(change), now) ?? Promise.resolve(),
} satisfies Partial<ChangeRule>;

const detailOf = (change: ServerChange): Promise<JsonRecord> => {
  const kind = kindOf(change);
  const { id, number } = dataOf(change).stored!;
  return shared(InventoryService).detail(kind.detail, kind.key === 'id' ? id : number);
};

/** Without an answer it is. */
const isThere = (change: ServerChange): Promise<boolean> => detailOf(change).then((detail) => Object.keys(detail).length > 0, (error: unknown) => !(error instanceof RefusedReading));

/** Of a new document: which of the newest ones are just like it, and which only might be it. */
async function lookForSame(change: ServerChange): Promise<JsonRecord> {
  const kind = kindOf(change);
  const inventory = shared(InventoryService);
  const { rows } = await inventory.list(kind.list, { page: 1 });
  const { body } = dataOf(change);
  const { date } = facts(kind, body);
  const alike: JsonRecord[] = [];
  const similar: unknown[] = [];
  const candidates = rows.filter((other) => agree(facts(kind, other).date, date) && agree(partyOf(other), partyOf(body)));
  const details = await askForEach(candidates, (row) => inventory.detail(kind.detail, kind.key === 'id' ? idOf(row) : facts(kind, row).number));
  for (const [index, row] of candidates.entries()) {
    if (isSame(kind, details[index]!, body)) alike.push({ ...row, id: idOf(row) });
    else similar.push(idOf(row));
  }
  const newest = alike.toSorted((one, other) => Number(other.id) - Number(one.id))[0];
  return { ...newest, alike: alike.map(({ id }) => id), similar };
}

/** What one side does not tell speaks against nothing. */
const agree = (one: unknown, other: unknown): boolean => !one || !other || one === other;

function isSame(kind: DocumentKind, stored: JsonRecord, sent: JsonRecord): boolean {
  const sameStatus = (statusOf(kind, stored) === 'approved') === (statusOf(kind, sent) === 'approved');
  return hasSameLines(linesOf(kind, stored), linesOf(kind, sent)) && sameStatus && agree(partyOf(stored), partyOf(sent)) && agree(text(stored.remark)?.trim(), text(sent.remark)?.trim());
}

/** Whether a text of its head that was to be changed stands there as it stood. */
const isAsBefore = (before: JsonRecord, now: JsonRecord, sent: JsonRecord): boolean =>
  Object.entries(sent).some(([field, value]) => typeof value === 'string' && now[field] !== undefined && !field.endsWith('status') && said(now[field]) !== said(value) && said(now[field]) === said(before[field]));

/** A day is one with or without its midnight. */
const said = (value: unknown): string => (text(value) ?? '').trim().replace(/^(\d{4}-\d\d-\d\d)[ T]00:00.*$/, '$1');

/** In whatever order the server lists them. */
function hasSameLines(there: readonly DocumentLine[], here: readonly DocumentLine[]): boolean {
  const unmatched = [...here];
  const isMatched = (line: DocumentLine): boolean => {
    const place = unmatched.findIndex((other) => isSameLine(line, other));
    return place >= 0 && unmatched.splice(place, 1).length > 0;
  };
  return there.length === here.length && there.every(isMatched);
}

const isSameLine = (one: DocumentLine, other: DocumentLine): boolean =>
  (one.productId && other.productId ? one.productId === other.productId : one.name === other.name) && Math.abs(one.quantity - other.quantity) < 0.0005 && Math.abs(one.price - other.price) < 0.005;

/**
 * As long as the server waits for this till's own figure of some goods, as after an inbound, no other document moves them:
 * the figure would take that back.
 */
async function stockAwaited(change: ServerChange, lines: JsonRecord): Promise<Obstacle | null> {
  const kind = kindOf(change);
  if (kind.type === 'purchase_inbound' || statusOf(kind, dataOf(change).body) !== 'approved') return null;
  const isAwaited = await isStockAwaited(await database().database(), linesOf(kind, lines).flatMap(({ productId }) => productId ?? []));
  return isAwaited ? { refusal: S('inventory.stock_awaited') } : null;
}

/** Whether somebody else has changed its lines since they were opened here. Those that are being sent may have arrived before. */
function isChangedElsewhere(change: ServerChange, now: JsonRecord): boolean {
  const [kind, { stored, body }] = [kindOf(change), dataOf(change)];
  const there = linesOf(kind, now);
  return stored?.opened !== undefined && !hasSameLines(there, stored.opened) && !hasSameLines(there, linesOf(kind, body));
}

const hasNew = (before: unknown, now: unknown): boolean => Array.isArray(now) && now.some((id) => !(Array.isArray(before) && before.includes(id)));

Object.assign(changeRules, {
  addDocument: {
    ...common,
    look: lookForSame,
    obstacle: (_before, change) => stockAwaited(change, dataOf(change).body),
    send: (change) => shared(InventoryService).post(kindOf(change).add, dataOf(change).body, change.no),
    // A new one that is not quite like it may be somebody else's, or this one as the server keeps it.
    hasHappened: (before, now) => hasNew(before.alike, now.alike) || (hasNew(before.similar, now.similar) ? null : false),
  },
  updateDocument: {
    ...common,
    look: detailOf,
    obstacle(before, change) {
      if (statusOf(kindOf(change), before) === 'approved') return { refusal: approvedText(kindOf(change), 'edit'), isOutdated: true };
      if (isChangedElsewhere(change, before)) return { refusal: S('inventory.changed_elsewhere', { name: calledOf(dataOf(change).type) }), isOutdated: true };
      return stockAwaited(change, dataOf(change).body);
    },
    send: (change) => shared(InventoryService).post(kindOf(change).update, dataOf(change).body, change.no),
    hasHappened(before, now, change) {
      const [kind, { body }] = [kindOf(change), dataOf(change)];
      return isSame(kind, now, body) && (statusOf(kind, now) === 'approved' || !isAsBefore(before, now, body));
    },
  },
  approveDocument: {
    ...common,
    look: detailOf,
    obstacle: (before, change) => (statusOf(kindOf(change), before) === 'approved' ? { isDone: true } : stockAwaited(change, before)),
    send: (change) => shared(InventoryService).post(kindOf(change).approve!, dataOf(change).body, change.no),
    hasHappened: (_before, now, change) => statusOf(kindOf(change), now) === 'approved',
  },
  deleteDocument: {
    name: nameOf,
    right: common.right,
    target: common.target,
    async look(change) {
      const { id, number } = dataOf(change).stored!;
      const { rows } = await shared(InventoryService).list(kindOf(change).list, { page: 1, keyword: number });
      return objectOf(rows.find((row) => idOf(row) === id)) ?? { isGone: true };
    },
    async obstacle(before, change) {
      // The list may be searched by other words than its number.
      if (before.isGone) return (await isThere(change)) ? null : { isDone: true };
      return statusOf(kindOf(change), before) === 'approved' ? { refusal: approvedText(kindOf(change), 'delete') } : null;
    },
    send: (change) => shared(InventoryService).post(kindOf(change).remove, dataOf(change).body, change.no),
    hasHappened: (before, now) => (before.isGone ? null : Boolean(now.isGone)),
    book: async (txn, change) => {
      if (dataOf(change).type === 'purchase_inbound') await forgetInbound(txn, dataOf(change).stored!.id);
    },
  },
} satisfies Record<string, ChangeRule>);
