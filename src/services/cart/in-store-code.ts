import { Money } from '../../utils/money';

/** Under this prefix every till reads an amount, whatever its label scales write. */
const amountPrefix = '22';

/**
 * The code on a pack that this shop labels itself, as `readCode` reads it: the product's number and an amount in yuan.
 * None where one of them does not fit: cut short, it would name other goods or another price.
 */
export function inStoreCode(pluCode: string, amount: number): string | null {
  const cents = Money.yuanToCents(amount);
  if (!/^\d{1,5}$/.test(pluCode) || !Number(pluCode) || cents < 1 || cents > 99_999) return null;
  const digits = amountPrefix + pluCode.padStart(5, '0') + String(cents).padStart(5, '0');
  return digits + checkDigit(digits);
}

/** The last digit of an EAN-13, from the twelve before it. */
export function checkDigit(digits: string): string {
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}
