import { given, integer, type JsonRecord, text } from './read-json';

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

const read = (map: JsonRecord): Category => ({
  id: integer(map.id),
  name: text(map.category_name ?? map.name) ?? '',
  mnemonicCode: text(map.mnemonic_code ?? map.mnemonicCode),
  merchantId: integer(map.merchant_id ?? map.merchantId),
  parentId: integer(map.parent_id ?? map.parentId),
  icon: text(map.icon),
  sortOrder: integer(map.sort_order ?? map.sortOrder) ?? 0,
  status: integer(map.status) ?? 1,
  isDeleted: integer(map.is_deleted ?? map.isDeleted) ?? 0,
  createdAt: text(map.created_at ?? map.createdAt),
  updatedAt: text(map.updated_at ?? map.updatedAt),
});

const blank = read({});

export const Category = {
  create: (values: Partial<Category> & Pick<Category, 'name'>): Category => ({ ...blank, ...given(values) }),
  fromJson: (map: JsonRecord): Category => read(map),
  toJson: (category: Category): Record<string, unknown> => given({
    id: category.id,
    category_name: category.name,
    mnemonic_code: category.mnemonicCode,
    merchant_id: category.merchantId,
    parent_id: category.parentId,
    icon: category.icon,
    sort_order: category.sortOrder,
    status: category.status,
    is_deleted: category.isDeleted,
    created_at: category.createdAt,
    updated_at: category.updatedAt,
  }),
};
