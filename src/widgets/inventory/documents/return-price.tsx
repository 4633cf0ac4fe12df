import { Money } from '../../../utils/money';
import { type FormLine, soFar } from './document-form';
import { PriceField } from './document-head';

/** Goods that go back, to a supplier or from a customer. */
export interface ReturnLine extends FormLine {
  /** Nobody knows what was paid for it: whoever writes the return says so. */
  isPriceOpen: boolean;
}

export const returned = (line: FormLine): ReturnLine => ({ ...line, isPriceOpen: !(soFar(line.price) > 0) });

interface ReturnPriceProps {
  label: string;
  line: ReturnLine & { key: number };
  form: Parameters<typeof PriceField>[0]['form'];
}

export const ReturnPrice = ({ label, line, form }: ReturnPriceProps) => (line.isPriceOpen ? <PriceField label={label} line={line} form={form} /> : <span>¥{Money.format(soFar(line.price))}</span>);
