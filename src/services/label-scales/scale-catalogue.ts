import { database } from '../../database/database-helper';
import { readScaleProducts, type ScaleProductRow } from './scale-products';

export interface ScaleCategory {
  id: number;
  name: string;
}

/** What label scales can be given, as their settings show it. */
export interface ScaleCatalogue {
  categories: readonly ScaleCategory[];
  products: readonly ScaleProductRow[];
}

export async function readScaleCatalogue(): Promise<ScaleCatalogue> {
  const categories = await database().query<ScaleCategory & object>("SELECT id, COALESCE(category_name, '') AS name FROM product_categories ORDER BY sort_order, category_name");
  return { categories, products: await readScaleProducts() };
}
