import { expect, test } from 'vitest';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import { contentOf, type SheetCell } from './sheet-content';

const textOf = (cell: SheetCell): string => (typeof cell === 'string' ? cell : `${cell.text} ${cell.color ?? ''}`.trim());

test.each<[type: DocumentType, record: object, line: object, cells: string[], total: string]>([
  ['inventory_check', { audit_status: 'approved' }, { book_quantity: 10, actual_quantity: 7.5, diff_amount: -15 }, ['10', '7.5', '-2.5 loss', '-¥15.00 loss'], '-¥15.00'],
  ['inventory_check', {}, { system_quantity: 1, actual_quantity: 4, diff_amount: -1.5 }, ['1', '4', '+3 gain', '-¥1.50 gain'], '-¥1.50'],
  ['inventory_loss', {}, { loss_quantity: 1.5, unit_price: 6 }, ['1.5', '¥6.00', '¥9.00 loss'], '¥9.00'],
  ['purchase_inbound', { total_amount: '20' }, { quantity: 10, unit_price: 2 }, ['件', '10', '¥2.00', '¥20.00'], '¥20.00'],
  ['purchase_return', { return_amount: 7 }, { return_quantity: 2, unit_price: 3.5, unit: '箱' }, ['箱', '2', '¥3.50', '¥7.00'], '¥7.00'],
  ['wholesale_order', { total_amount: 8 }, { quantity: 2, unit_price: 4 }, ['件', '2', '¥4.00', '¥8.00'], '¥8.00'],
])('%s: the paper says what the details say', (type, record, line, cells, total) => {
  const content = contentOf(type, { ...record, created_at: '2026-05-01 10:20:30', products: [{ product_name: '苹果', ...line }] });
  expect(content.rows.map((row) => row.map(textOf))).toEqual([['苹果', ...cells]]);
  expect([content.total.text, content.facts[1]!.text]).toEqual([total, '2026-05-01']);
});

test('goods of an order that nobody gave back are on no paper, and amounts add up to the cent', () => {
  const given = contentOf('wholesale_return', { details: [{ product_name: '梨', return_quantity: 0 }, { product_name: '苹果', return_quantity: 1 }] });
  expect(given.rows.map(([name]) => name)).toEqual(['苹果']);
  expect(contentOf('inventory_loss', { details: [{ loss_amount: 0.1 }, { loss_amount: 0.2 }] }).total.text).toBe('¥0.30');
  expect(contentOf('inventory_check', {}).total).toMatchObject({ text: '+¥0.00', color: 'gain' });
});
