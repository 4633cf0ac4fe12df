/*
 * Converts category rows to typed records and back. The field list drives both directions as well
 * as the `Category` type, so the three cannot drift apart.
 */
import { given, integer, type JsonRecord, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A branch of the product tree. */
const list = {
  id: field(integer),
  name: field(text, { key: 'category_name', otherwise: '' }),
  mnemonicCode: field(text),
  merchantId: field(integer),
  /** 0 or null at the top. */
  parentId: field(integer),
  icon: field(text),
  sortOrder: field(integer, { otherwise: 0 }),
  /** 1 = in use. */
  status: field(integer, { otherwise: 1 }),
  isDeleted: field(integer, { otherwise: 0 }),
  createdAt: field(text),
  updatedAt: field(text),
};

const fields = new RecordFields(list);
const blank = fields.fromJson({});

export interface Category extends RecordOf<typeof list> {}

export const Category = {
  // `blank`, read from an empty map, supplies what the caller leaves out. It must be spread first,
  // or its defaults would overwrite the given values.
  create: (values: Partial<Category> & Pick<Category, 'name'>): Category => ({ ...blank, ...given(values) }),
  fromJson: (map: JsonRecord): Category => fields.fromJson(map),
  toJson: (category: Category): Record<string, unknown> => fields.toJson(category),
};
