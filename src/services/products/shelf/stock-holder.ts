/**
 * In whose stock the goods of `product` lie, within a query of it: those of a second code in that of their main product,
 * unless the server has deleted it. Goods that are no longer sold can have left their barcode to others.
 */
export const holderId = `COALESCE(CASE WHEN product.master_product_barcode <> '' THEN (
  SELECT main.id FROM products main WHERE main.barcode = product.master_product_barcode AND main.merchant_id = product.merchant_id AND main.is_absent = 0
  ORDER BY main.status = 1 DESC, main.id LIMIT 1) END, product.id)`;
