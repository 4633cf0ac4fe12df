import type { CellValue } from 'read-excel-file/web-worker';

/** One for all cells: each takes longer to make than a hundred numbers to write. */
const plainNumber = new Intl.NumberFormat('en-US', { useGrouping: false, maximumFractionDigits: 10 });

/** The text that a person reads in a cell: 6901234567890, never 6.9E+12. */
export function cellText(value: CellValue | null): string {
  if (value === null || value === undefined) return '';
  if (value instanceof Date) return value.toISOString().replace(/T00:00:00.*$/, '').replace('T', ' ').slice(0, 19);
  return typeof value === 'number' ? plainNumber.format(value) : String(value).trim();
}
