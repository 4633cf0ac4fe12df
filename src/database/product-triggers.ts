/** The further barcodes of a row: a JSON list, or a single code as some servers send it. */
const codesOf = (row: string): string => {
  const codes = `${row}.extra_barcodes`;
  return `SELECT value, ${row}.id FROM json_each(CASE WHEN ${codes} LIKE '[%' AND json_valid(${codes}) THEN ${codes} ELSE json_array(${codes}) END) WHERE value <> ''`;
};

const store = `INSERT INTO product_extra_barcodes (barcode, product_id) ${codesOf('NEW')};`;
const forget = (row: string): string => `DELETE FROM product_extra_barcodes WHERE product_id = ${row}.id;`;

/** What keeps the list of further barcodes in step with the products, by the name of each trigger. */
export const productTriggers: ReadonlyMap<string, string> = new Map([
  ['product_added', `CREATE TRIGGER product_added AFTER INSERT ON products BEGIN ${forget('NEW')} ${store} END`],
  ['product_changed', `CREATE TRIGGER product_changed AFTER UPDATE OF id, extra_barcodes ON products BEGIN ${forget('OLD')} ${store} END`],
  ['product_removed', `CREATE TRIGGER product_removed AFTER DELETE ON products BEGIN ${forget('OLD')} END`],
]);

/** Has the triggers list the codes of the products that were there before them. */
export const listEarlierCodes = 'UPDATE products SET extra_barcodes = extra_barcodes WHERE extra_barcodes IS NOT NULL';
