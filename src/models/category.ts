import { type Fields, integer, type JsonRecord, recordReader, recordWriter, text } from './read-json';

/** A branch of the product tree. */
export interface Category {
  id: number | null;
  name: string;
  mnemonicCode: string | null;
  merchantId: number | null;
  /** 0 or null at the top. */
  parentId: number | null;
  icon: string | null;
  sortOrder: number;
  /** 1 = in use. */
  status: number;
  isDeleted: number;
  createdAt: string | null;
  updatedAt: string | null;
}

const fields: Fields<Category> = {
  id: { read: integer, keys: ['id'], json: 'id' },
  name: { read: text, keys: ['category_name', 'name'], otherwise: '', json: 'category_name', always: true },
  mnemonicCode: { read: text, keys: ['mnemonic_code', 'mnemonicCode'], json: 'mnemonic_code' },
  merchantId: { read: integer, keys: ['merchant_id', 'merchantId'], json: 'merchant_id' },
  parentId: { read: integer, keys: ['parent_id', 'parentId'], json: 'parent_id' },
  icon: { read: text, keys: ['icon'], json: 'icon' },
  sortOrder: { read: integer, keys: ['sort_order', 'sortOrder'], otherwise: 0, json: 'sort_order', always: true },
  status: { read: integer, keys: ['status'], otherwise: 1, json: 'status', always: true },
  isDeleted: { read: integer, keys: ['is_deleted', 'isDeleted'], otherwise: 0, json: 'is_deleted', always: true },
  createdAt: { read: text, keys: ['created_at', 'createdAt'], json: 'created_at' },
  updatedAt: { read: text, keys: ['updated_at', 'updatedAt'], json: 'updated_at' },
};

const read = recordReader(fields);
const write = recordWriter(fields);

export const Category = {
  create: (values: Partial<Category> & Pick<Category, 'name'>): Category => ({ ...read({}), ...values }),
  fromJson: (map: JsonRecord): Category => read(map),
  toJson: (category: Category): Record<string, unknown> => write(category),
};
