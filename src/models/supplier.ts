import { integer, real, text } from './read-json';
import { field, RecordFields } from './record-fields';

/** Whom the shop buys from. Amounts are in yuan. */
export const supplierFields = new RecordFields({
  id: field(integer),
  name: field(text, { column: 'supplier_name', otherwise: '', edited: true }),
  code: field(text, { column: 'supplier_code', otherwise: '', edited: true }),
  /** Finds it besides its name. */
  mnemonicCode: field(text, { otherwise: '' }),
  contactPerson: field(text, { otherwise: '', edited: true }),
  phone: field(text, { otherwise: '', edited: true }),
  email: field(text, { otherwise: '', edited: true }),
  address: field(text, { otherwise: '', edited: true }),
  paymentTerms: field(text, { otherwise: '', edited: true }),
  creditLimit: field(real, { otherwise: 0, edited: true }),
  /** What the shop owes it. */
  totalDebt: field(real, { otherwise: 0, edited: true }),
  status: field(integer, { otherwise: 1, edited: true }),
});
