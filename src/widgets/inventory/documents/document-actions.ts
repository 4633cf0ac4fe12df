/*
 * Carries out what the lists do with a stored document: read it, approve it, delete it. Each
 * change first checks the right and the id, then sends the change under a new UUID, and ends in
 * settle(), which reloads the list and tells the outcome. The checks tell their own refusals, so a
 * caller that gets false or null has nothing more to say.
 */
import { S } from '../../../l10n/localization-service';
import type { NamedRight } from '../../../models/pos-rights';
import type { JsonRecord } from '../../../models/read-json';
import { approveDocument, deleteDocument } from '../../../services/inventory/document-changes';
import { approvedText, calledOf, documentKinds, type DocumentType, facts, idOf, statusOf } from '../../../services/inventory/document-kinds';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { ServerStock } from '../../../services/inventory/server-stock';
import { PermissionService } from '../../../services/session/permission-service';
import type { ChangeOutcome } from '../../../services/sync/send-change';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { confirm } from '../../shell/layers/confirm';
import { ToastUtils } from '../../shell/messages/toast-utils';
import type { IsInSight } from '../inventory-list';

/** All that the server knows of a listed document; null after a failure was told, and where nobody looks at the list any more. */
export async function readDocument(type: DocumentType, row: JsonRecord, isInSight: IsInSight): Promise<JsonRecord | null> {
  const kind = documentKinds[type];
  try {
    // Some kinds are looked up by id, the others by their number. In the answer the detail's own
    // products win over those of the row, and an empty detail gives back the row itself.
    const detail = await shared(InventoryService).detail(kind.detail, kind.key === 'id' ? idOf(row) : facts(kind, row).number);
    // Checked after the wait, as the list may have been left meanwhile.
    if (!isInSight()) return null;
    // Its lines may stand in the list alone.
    return Object.keys(detail).length ? { products: row.products, ...detail } : row;
  } catch (error) {
    ToastUtils.error(errorText(error) || S('documents.not_read'));
    return null;
  }
}

/** Whoever lacks the right is told which. */
export function may({ right, name }: NamedRight): boolean {
  const isAllowed = shared(PermissionService).hasPosPermission(...right);
  if (!isAllowed) tillMessages.noPermission(name);
  return isAllowed;
}

/** Of an approved document nobody changes anything, of another one whoever may; it says so. */
export function isOpen(type: DocumentType, row: JsonRecord, what: 'edit' | 'delete'): boolean {
  const kind = documentKinds[type];
  // The right comes first: whoever lacks it hears that, and not that the document is approved.
  if (!may(kind.right)) return false;
  if (statusOf(kind, row) !== 'approved') return true;
  ToastUtils.warning(approvedText(kind, what));
  return false;
}

/** Asks first. `question`: what follows from it. */
export async function approve(type: DocumentType, row: JsonRecord, question: string, reload: () => unknown): Promise<void> {
  if (may(documentKinds[type].right) && (await confirm({ title: S('wholesale.confirm_audit'), content: question, yes: S('wholesale.confirm_audit_btn') }))) await approveAtOnce(type, row, reload);
}

/**
 * Approves without a question, for callers that have already asked. It checks the right itself, as
 * it can be reached without approve().
 */
export async function approveAtOnce(type: DocumentType, row: JsonRecord, reload: () => unknown): Promise<void> {
  if (!may(documentKinds[type].right)) return;
  // Only kinds that go by their id are stopped here; for the others the number tells which
  // document is meant.
  if (documentKinds[type].key === 'id' && idOf(row) === null) return ToastUtils.error(S('documents.id_invalid'));
  // What came in or was sold here a moment ago is known there first.
  await shared(ServerStock).hearFirst([]);
  const outcome = await approveDocument(crypto.randomUUID(), type, storedOf(type, row));
  // Only an approval that went through moves goods, so the stock is told of no other outcome.
  if (outcome.state === 'done') shared(ServerStock).moved();
  settle(outcome, S('wholesale.audit_success'), S('wholesale.audit_failed'), reload);
}

export async function remove(type: DocumentType, row: JsonRecord, reload: () => unknown): Promise<void> {
  // Covers both the right and the approved status, before anybody is asked to confirm.
  if (!isOpen(type, row, 'delete')) return;
  if (idOf(row) === null) return ToastUtils.error(S('documents.id_invalid'));
  const stored = storedOf(type, row);
  // The question names the number from `stored`, the same object that is sent afterwards, so what
  // is confirmed is what is deleted.
  if (!(await confirm({ title: S('wholesale.confirm_delete'), content: deletionQuestion(type, stored.number), yes: S('common.delete'), danger: true }))) return;
  settle(await deleteDocument(crypto.randomUUID(), type, stored), S('wholesale.delete_success'), S('wholesale.delete_failed'), reload);
}

function deletionQuestion(type: DocumentType, number: string): string {
  if (type === 'wholesale_order') return S('wholesale.delete_confirm_msg', { orderNo: number });
  if (type === 'wholesale_return') return S('wholesale.delete_return_confirm_msg', { returnNo: number });
  return S('inventory.delete_question', { name: calledOf(type), number });
}

const storedOf = (type: DocumentType, row: JsonRecord): { id: number; number: string } => ({ id: idOf(row)!, number: facts(documentKinds[type], row).number });

/**
 * 'refused' is shown as an error and any other outcome short of 'done' as a warning; the outcome's
 * own message goes before the general one.
 */
function settle(outcome: ChangeOutcome, done: string, failed: string, reload: () => unknown): void {
  // Reloads whatever the outcome, and doesn't wait for it, so the message appears at once.
  void reload();
  if (outcome.state === 'done') ToastUtils.success(done);
  else ToastUtils[outcome.state === 'refused' ? 'error' : 'warning'](outcome.message || failed);
}
