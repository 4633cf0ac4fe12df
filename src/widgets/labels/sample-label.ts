import { S } from '../../l10n/localization-service';
import type { LabelElementConfig, SavedLabelTemplate } from '../../models/saved-label-template';
import type { LabelFields } from '../../services/labels/label-data';
import { captionInOwnWords, fieldLabel, printFields } from './print-fields';

const sampleCode = '6901234567890';

/** The name of each field in its place, and a code that can be drawn. */
export function sampleFields({ elements }: SavedLabelTemplate): LabelFields {
  const names = [...printFields.map(({ name }) => name), ...elements.flatMap(({ fieldName }) => fieldName ?? [])];
  return { ...Object.fromEntries(names.map((name) => [name, fieldLabel(name)])), barcode: sampleCode };
}

/** A template on which everything can be seen and taken hold of, also what has no content yet. */
export const withPlaceholders = (template: SavedLabelTemplate): SavedLabelTemplate => ({ ...template, elements: template.elements.map(withPlaceholder) });

function withPlaceholder(element: LabelElementConfig): LabelElementConfig {
  const { type, fieldName, staticText, prefix, suffix, label } = element;
  if (type === 'barcode') return { ...element, fieldName: 'barcode' };
  if (type === 'qrcode') return { ...element, fieldName: fieldName ?? 'barcode' };
  if (type !== 'text') return element;
  const isEmpty = !fieldName && !staticText && !prefix && !suffix;
  return { ...element, prefix: prefix && captionInOwnWords(prefix), staticText: isEmpty ? label || S('label_editor.text') : staticText };
}

/** What a test label says. */
export const testFields: LabelFields = {
  productName: 'Test Product',
  quantity: '2',
  unit: 'kg',
  price: '5.50',
  subtotal: '11.00',
  barcode: sampleCode,
  memberPrice: '5.00',
  memberSubtotal: '10.00',
  wholesalePrice: '4.50',
  spec: '500g',
  grade: 'A',
  origin: 'Local',
  storeName: 'Test Store',
  shelfLife: '7d',
  productionDate: '2026-01-17',
  printDate: '2026-01-17',
  printTime: '23:57',
};
