/** The catalogue under the names of a kitchen, by the name of each view. */
export const dishViews: ReadonlyMap<string, string> = new Map([
  [
    'dish_categories',
    `CREATE VIEW dish_categories AS
SELECT id, parent_id, category_name, COALESCE(mnemonic_code, '') AS mnemonic_code, COALESCE(sort_order, 0) AS sort_order, status, is_deleted
FROM product_categories`,
  ],
  [
    'dishes',
    `CREATE VIEW dishes AS
SELECT id, category_id, product_name AS dish_name, product_name AS name, retail_price AS price, member_price, line_price,
  COALESCE(unit, '份') AS unit, COALESCE(product_image, image_url, cloud_image_url) AS image_url,
  COALESCE(is_weighing, 0) AS is_weighing, product_type AS goods_type, barcode, plu_code,
  COALESCE(show_in_miniapp, 0) AS show_in_miniapp, COALESCE(is_sold_out, 0) AS is_sold_out,
  COALESCE(packing_fee, 0) AS packing_fee, COALESCE(tax_rate, 0) AS tax_rate,
  COALESCE(pinyin_code, mnemonic_code, '') AS pinyin_code, current_stock AS stock, COALESCE(sort_order, id) AS sort_order,
  status, 0 AS is_deleted
FROM products WHERE status = 1`,
  ],
]);
