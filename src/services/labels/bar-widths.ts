import { checkDigit } from '../cart/in-store-code';

/** Widths of a bar code's bars and gaps by turns, the first one a bar. */
export type BarWidths = readonly number[];

/** Of a digit on the right side; on the left the same widths begin with a gap. */
const digits = ['3211', '2221', '2122', '1411', '1132', '1231', '1114', '1312', '1213', '3112'] as const;

/** Which digits of the left side are written backwards: they tell the first digit, which has no bars of its own. */
const backwards = ['000000', '001011', '001101', '001110', '010011', '011001', '011100', '010101', '010110', '011010'] as const;

/** Every sign of Code 128 by its value, and the stop behind them. */
const signs =
  '212222222122222221121223121322131222122213122312132212221213221312231212112232122132122231113222123122123221223211221132221231213212223112312131311222321122321221312212322112322211212123212321232121111323131123131321112313132113132311211313231113231311112133112331132131113123113321133121313121211331231131213113213311213131311123311321331121312113312311332111314111221411431111111224111422121124121421141122141221112214112412122114122411142112142211241211221114413111241112134111111242121142121241114212124112124211411212421112421211212141214121412121111143111341131141114113114311411113411311113141114131311141411131211412211214211232'.match(
    /\d{6}/g,
  )!;
const stop = '2331112';
const [startB, startC, switchToB] = [104, 105, 100];

const widthsOf = (parts: readonly string[]): BarWidths => Array.from(parts.join(''), Number);

/** Thirteen digits whose last one is right: others would be read as another code, or not at all. */
export const isEan13 = (code: string): boolean => /^\d{13}$/.test(code) && checkDigit(code.slice(0, 12)) === code[12];

/** The bars of a code; none where no reader could tell anything of it. */
export function barWidths(code: string): BarWidths {
  if (isEan13(code)) return ean13(code);
  const readable = code.replace(/[^ -~]/g, '');
  return readable ? code128(readable) : [];
}

function ean13(code: string): BarWidths {
  const [first, ...others] = Array.from(code, Number);
  const left = others.slice(0, 6).map((digit, place) => (backwards[first!]![place] === '1' ? [...digits[digit]!].toReversed().join('') : digits[digit]!));
  return widthsOf(['111', ...left, '11111', ...others.slice(6).map((digit) => digits[digit]!), '111']);
}

function code128(text: string): BarWidths {
  const values = valuesOf(text);
  const check = values.reduce((sum, value, place) => sum + value * Math.max(place, 1), 0) % 103;
  return widthsOf([...[...values, check].map((value) => signs[value]!), stop]);
}

/** Digits share a sign in pairs, as far as they go. */
function valuesOf(text: string): number[] {
  const letters = (part: string): number[] => Array.from(part, (letter) => letter.charCodeAt(0) - 32);
  if (!/^\d\d+$/.test(text)) return [startB, ...letters(text)];
  const pairs = text.match(/\d\d/g)!.map(Number);
  return [startC, ...pairs, ...(text.length % 2 ? [switchToB, ...letters(text.slice(-1))] : [])];
}
