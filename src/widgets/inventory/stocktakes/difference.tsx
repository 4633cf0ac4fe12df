/*
 * Writes stocktake differences in bold, as a quantity or in yuan, with a sign in front and a
 * colour chosen by that sign; zero gets a plus and the muted colour.
 */
import { Money } from '../../../utils/money';
import { figureText } from '../documents/form-line';

const colorOf = (value: number): string => `var(--${value > 0 ? 'success' : value < 0 ? 'danger' : 'ink-soft'})`;

/** More or less than the books say: `+2`. */
export const Difference = ({ value }: { value: number }) => (
  <b style={{ color: colorOf(value) }}>
    {value >= 0 && '+'}
    {figureText(value)}
  </b>
);

export const DifferenceAmount = ({ value }: { value: number }) => (
  <b style={{ color: colorOf(value) }}>
    {value >= 0 ? '+' : '-'}¥{Money.format(Math.abs(value))}
  </b>
);
