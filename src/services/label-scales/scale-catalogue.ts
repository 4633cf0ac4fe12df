import { database } from '../../database/database-helper';
import { readScaleProducts, type ScaleProductRow } from './scale-products';

export interface ScaleCategory {
  id: number;
  name: string;
  /** Whether it is in use. */
  isOn: 0 | 1;
}

/** What label scales can be given, as their settings show it. */
export interface ScaleCatalogue {
  categories: readonly ScaleCategory[];
  products: readonly ScaleProductRow[];
}

export async function readScaleCatalogue(): Promise<ScaleCatalogue> {
  const categories = await database().query<ScaleCategory & object>("SELECT id, COALESCE(category_name, '') AS name, status = 1 AS isOn FROM product_categories ORDER BY sort_order, category_name");
  return { categories, products: await readScaleProducts() };
}
