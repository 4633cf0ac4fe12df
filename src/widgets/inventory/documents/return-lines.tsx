/*
 * Lays out the line table of a return, where the price is a field or plain text line by line. A
 * stored line passes through `returned`, which sets the flag that `ReturnPrice` later reads. The
 * columns edit through the form they are given and work out the amount while drawing.
 */
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import type { LineColumn } from '../../kit/line-table';
import { counted, type FormLine, soFar } from './form-line';
import { barcodeColumn, NameField, PriceField, QuantityField } from './document-head';

/** Goods that go back, to a supplier or from a customer. */
export interface ReturnLine extends FormLine {
  /** Nobody knows what was paid for it: whoever writes the return says so. */
  isPriceOpen: boolean;
}

/**
 * The flag is settled here and copied with the line, so typing a price does not turn the field
 * into text after the first digit. With 12.5 from `soFar` the price is closed; 0, a negative
 * figure or NaN leaves it open, which is why the comparison is negated.
 */
export const returned = (line: FormLine): ReturnLine => ({ ...line, isPriceOpen: !(soFar(line.price) > 0) });

type Row = ReturnLine & { key: number };
type Form = Parameters<typeof PriceField>[0]['form'];

const ReturnPrice = ({ label, line, form }: { label: string; line: Row; form: Form }) =>
  line.isPriceOpen ? <PriceField label={label} line={line} form={form} /> : <span>¥{Money.format(soFar(line.price))}</span>;

/** `name` and `price` are the titles of those two. */
export const returnColumns = (form: Form, { name, price }: { name: string; price: string }): readonly LineColumn<Row>[] => [
  barcodeColumn(),
  { key: 'name', title: name, width: '1fr', cell: (line) => <NameField line={line} form={form} /> },
  { key: 'price', title: price, width: '116px', align: 'end', cell: (line) => <ReturnPrice label={price} line={line} form={form} /> },
  { key: 'unit', title: S('inventory.unit'), width: '56px', cell: ({ unit }) => unit },
  { key: 'quantity', title: S('wholesale.return_quantity'), width: '112px', align: 'end', cell: (line) => <QuantityField label={S('wholesale.return_quantity')} line={line} form={form} /> },
  { key: 'amount', title: S('wholesale.return_amount'), width: '108px', align: 'end', cell: (line) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(counted(line) * soFar(line.price))}</b> },
];
