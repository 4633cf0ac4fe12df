/*
 * Holds what sets a loss apart from other documents, as a rule for the shared form. The rule turns
 * a record into head and lines, says what hinders a save, and builds the body that is sent.
 */
import { S } from '../../../l10n/localization-service';
import { integer, type JsonRecord, text } from '../../../models/read-json';
import { AuthService } from '../../../services/session/auth-service';
import { shared } from '../../../utils/registry';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { dayOf } from '../documents/document-head';
import type { FormRule } from '../documents/document-form';
import { figure, type FormLine, pickedLine, productLine, soFar, storedLine } from '../documents/form-line';

export interface LossHead {
  date: string;
  reason: string;
  remark: string;
  status: string;
  operatorId: number | null;
}

export const operatorName = (): string => shared(AuthService).currentEmployeeName ?? S('documents.staff');

/** Goods that can't be sold any more. */
export const lossRule: FormRule<LossHead, FormLine> = {
  type: 'inventory_loss',
  // Without a record this makes the head of a new loss. An empty status becomes draft too, hence
  // `||` where the texts have `??`. An existing loss keeps its operator, whoever edits it.
  head: (record) => ({
    date: dayOf(record?.loss_date),
    reason: text(record?.loss_reason) ?? '',
    remark: text(record?.remark) ?? '',
    status: text(record?.audit_status) || 'draft',
    // Whoever is at the till writes it.
    operatorId: record ? integer(record.operator_id) : shared(AuthService).operatorNumber,
  }),
  // The server may keep the barcode under the one name by which it was sent.
  ofStored: (line) => ({ ...storedLine(line), barcode: line.barcode || line.code }),
  ofProduct: (product, code) => productLine(product, code, product.price),
  ofPicked: (product) => pickedLine(product, product.retailPrice),
  // An unknown barcode gives a message and null in place of a line.
  ofUnknown() {
    ToastUtils.error(S('documents.loss.stranger'));
    return null;
  },
  // A getter, so the words are looked up when read and not once as the module loads.
  get picking() {
    return S('documents.loss.pick');
  },
  emptyQuantity: 0,
  // The first fault found is told, missing goods before a missing reason; null means none. A
  // reason of mere spaces counts as missing.
  fault({ lines, head }) {
    if (!lines.length) return S('documents.loss.missing');
    return head.reason.trim() ? null : S('documents.loss.reason_missing');
  },
  // A new loss has a null `id`, and then the key is left out altogether. A price that gives no
  // number is sent as 0.
  body: ({ id, head, lines }): JsonRecord => ({
    ...(id !== null && { id }),
    loss_date: head.date,
    loss_reason: head.reason,
    operator_id: head.operatorId,
    audit_status: head.status,
    remark: head.remark,
    products: lines.map(({ productId, name, barcode, quantity, price }) => ({
      product_id: productId,
      product_name: name,
      product_code: barcode,
      loss_quantity: soFar(quantity),
      retail_price: figure(price) || 0,
    })),
  }),
};
