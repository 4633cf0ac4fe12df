import { pinyin } from 'pinyin-pro';

const chinese = /[\u4e00-\u9fff]/;
const readings = new Map<string, string>();

/** The letters under which a cashier finds a name: 苹果 500g is PG500G. */
export function generateMnemonicCode(name: string): string {
  let code = '';
  for (let index = 0; index < name.length; index++) {
    const character = name[index]!;
    if (/[0-9A-Za-z]/.test(character)) code += character.toUpperCase();
    else if (chinese.test(character)) code += initialOf(character);
  }
  return code;
}

/** Each character by itself, so that one name always gives the same letters wherever it stands. */
function initialOf(character: string): string {
  let initial = readings.get(character);
  if (initial === undefined) {
    initial = pinyin(character, { pattern: 'first', toneType: 'none' }).slice(0, 1).toUpperCase();
    readings.set(character, (initial = /[A-Z]/.test(initial) ? initial : ''));
  }
  return initial;
}
