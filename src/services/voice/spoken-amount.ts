/*
 * Words an amount for the ear by way of cents: tenths alone stay a figure, but with hundredths
 * both decimals become Chinese digits, so 0.35 gives 0点三五元.
 */
import { Money } from '../../utils/money';

const digits = '零一二三四五六七八九';

/** Yuan as they are said: 12点5元, 12点零五元. */
export function spokenAmount(yuan: number): string {
  const cents = Money.yuanToCents(yuan);
  const [whole, rest] = [Math.trunc(cents / 100), Math.abs(cents % 100)];
  if (!rest) return `${whole}元`;
  const [tenths, hundredths] = [Math.floor(rest / 10), rest % 10];
  return `${whole}点${hundredths ? digits.charAt(tenths) + digits.charAt(hundredths) : tenths}元`;
}
