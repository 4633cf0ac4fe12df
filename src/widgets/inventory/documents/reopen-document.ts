/*
 * Opens the edit dialog that belongs to a document's type and fills it with data that was typed
 * before. The dialog's module is loaded first, then its edit function gets the stored record, if
 * there is one, and the typed content.
 */
import type { DocumentData } from '../../../services/inventory/document-changes';
import { documentKinds, type DocumentType } from '../../../services/inventory/document-kinds';
import type { ServerChange } from '../../../services/sync/change-rules';
import type { DocumentProps } from './use-document-form';

/**
 * Keyed by every `DocumentType`, so a new type doesn't compile until it has a dialog here. Each
 * module is imported only when its entry is called.
 */
const dialogs: Readonly<Record<DocumentType, () => Promise<(props: DocumentProps) => Promise<void>>>> = {
  inventory_check: async () => (await import('../stocktakes/inventory-check-dialog')).editCheck,
  inventory_loss: async () => (await import('../losses/inventory-loss-dialog')).editLoss,
  purchase_inbound: async () => (await import('../purchasing/purchase-inbound-dialog')).editPurchaseInbound,
  purchase_return: async () => (await import('../purchasing/purchase-return-dialog')).editPurchaseReturn,
  wholesale_order: async () => (await import('../wholesale/wholesale-order-dialog')).editWholesaleOrder,
  wholesale_return: async () => (await import('../wholesale/wholesale-return-dialog')).editWholesaleReturn,
};

/** A document that did not arrive, as it was typed. */
export async function reopenDocument({ data }: Pick<ServerChange, 'data'>, onSaved: () => unknown = () => undefined): Promise<void> {
  const { type, stored, body, here } = data as DocumentData;
  const edit = await dialogs[type]();
  // Stays undefined for a document that was never stored; otherwise the number goes under the
  // first key its kind lists for numbers.
  const record = stored && { id: stored.id, [documentKinds[type].keys.number[0]!]: stored.number };
  await edit({ record, sent: { ...body, here }, opened: stored?.opened, onSaved });
}
