/** Reads the weight in kilograms out of one frame; null where it is none of its kind. */
type FrameRule = (frame: Uint8Array) => number | null;

export const STX = 0x02;
export const ETX = 0x03;
export const LF = 0x0a;
export const CR = 0x0d;

const textOf = (frame: Uint8Array, from: number, to: number): string => String.fromCharCode(...frame.subarray(from, to));

function number(text: string): number | null {
  const digits = text.trim();
  return /^[+-]?\d+(\.\d*)?$|^[+-]?\.\d+$/.test(digits) ? Number(digits) : null;
}

const scaled = (value: number | null, factor: number): number | null => (value === null ? null : Math.round(value * factor * 1e6) / 1e6);

/** STX, and at a fixed place six digits in grams. */
const sixDigits =
  ({ least, end = true, from = 1 }: { least: number; end?: boolean; from?: number }): FrameRule =>
  (frame) =>
    frame.length >= least && frame[0] === STX && (!end || frame.at(-1) === CR) ? scaled(number(textOf(frame, from, from + 6)), 0.001) : null;

const firstOf =
  (...rules: readonly FrameRule[]): FrameRule =>
  (frame) => {
    for (const rule of rules) {
      const weight = rule(frame);
      if (weight !== null) return weight;
    }
    return null;
  };

const toledo = sixDigits({ least: 9 });
const toledoDynamic = sixDigits({ least: 8 });
const plain = sixDigits({ least: 8, end: false });

const dahuaDigits = sixDigits({ least: 11, from: 2 });
const dahua: FrameRule = (frame) => (frame[1] === 0x53 ? dahuaDigits(frame) : null);
const dahuaExtended = firstOf(dahua, plain);

/** Between STX and the last two bytes a sign and five digits, in tens of grams. */
const bizerbaFrame: FrameRule = (frame) => {
  const text = textOf(frame, 1, frame.length - 2);
  if (frame.length < 9 || frame[0] !== STX || frame.at(-1) !== ETX || text.length < 6) return null;
  return scaled(number(text.slice(1, 6)), text.startsWith('-') ? -0.01 : 0.01);
};
const bizerba = firstOf(bizerbaFrame, toledo);

const dingjian: FrameRule = (frame) => {
  if (frame[0] !== STX || frame.at(-1) !== ETX) return null;
  const { length } = frame;
  const names = (at: number): boolean => textOf(frame, at, at + 2) === 'kg';
  const signed = (value: number | null, isNegative: boolean): number | null => scaled(value, isNegative ? -1 : 1);
  const minus = frame[2] === 0x2d;
  if (length === 13) return names(9) && (minus || frame[2] === 0x20) ? signed(number(textOf(frame, 3, 9)), minus) : null;
  if (length === 12) return names(8) ? signed(number(textOf(frame, 3, 8)), minus) : null;
  if (length !== 9 && !(length === 11 && names(8))) return null;
  const grams = textOf(frame, 2, 8).trim();
  return /^\d+$/.test(grams) ? scaled(Number(grams), (frame[1]! & 0x02) !== 0 ? -0.001 : 0.001) : null;
};

const naikes: FrameRule = (frame) => sixDigits({ least: 9, from: frame[1] === 0x53 || frame[1] === 0x55 ? 2 : 1 })(frame);

const liangteng: FrameRule = (frame) => {
  const [, sign, kilograms] = frame.length >= 16 ? (/([+-])(\d{3}\.\d{3})kg/.exec(textOf(frame, 0, frame.length)) ?? []) : [];
  return kilograms ? scaled(Number(kilograms), sign === '-' ? -1 : 1) : null;
};

const generic = firstOf(toledo, dahua);

/** Six digits right behind STX are grams; other kinds would take the first of them for a sign. */
const gramsInFront: FrameRule = (frame) => (/^\d{6}\D/.test(textOf(frame, 1, 8)) ? plain(frame) : null);

/** Of two kinds with nine bytes, this one has its sign in front, and something else than a digit before its end. */
const bizerbaOfNine: FrameRule = (frame) => (frame.length === 9 && (frame[1] === 0x2d || !/\d/.test(textOf(frame, 7, 8))) ? bizerbaFrame(frame) : null);

/** Frames that say "kg" come before others: read by another rule, 1.250 of them would pass for 0.012. */
const automatic = firstOf(gramsInFront, bizerbaOfNine, dingjian, liangteng, toledo, toledoDynamic, bizerba, dahuaExtended, naikes, plain);

interface Protocol {
  rule: FrameRule;
  commands: Commands | null;
}

interface Commands {
  zero: readonly number[];
  tare: readonly number[];
}

const angle: Commands = { zero: [0x3c, 0x5a, 0x4b, 0x3e, 0x09], tare: [0x3c, 0x54, 0x4b, 0x3e, 0x09] };
const line: Commands = { zero: [0x5a, CR, LF], tare: [0x54, CR, LF] };
const toCr: Commands = { zero: [STX, 0x5a, CR], tare: [STX, 0x54, CR] };
const toEtx: Commands = { zero: [STX, 0x5a, ETX], tare: [STX, 0x54, ETX] };

const protocol = (rule: FrameRule, commands: Commands | null): Protocol => ({ rule, commands });

/** By the name that the settings show. Scales that nobody has described are read by whatever rule fits. */
const protocols: Readonly<Record<string, Protocol>> = {
  自动: protocol(automatic, null),
  托利多: protocol(toledo, toCr),
  '托利多-VIVA': protocol(toledo, toCr),
  托利多动态秤: protocol(toledoDynamic, toCr),
  寺岗: protocol(bizerba, toEtx),
  大华: protocol(dahua, toCr),
  '大华/建丰/佳顺': protocol(dahuaExtended, toCr),
  凯丰: protocol(plain, toCr),
  顶尖: protocol(dingjian, angle),
  '芯友/智峰/顶尖/七华/精翼衡': protocol(dingjian, angle),
  京衡: protocol(toledo, toCr),
  容大: protocol(plain, toCr),
  容天: protocol(automatic, toCr),
  佐实: protocol(automatic, toEtx),
  中科英泰: protocol(automatic, toEtx),
  中科英泰动态秤: protocol(automatic, toEtx),
  乐衡: protocol(automatic, toCr),
  映拓: protocol(automatic, toCr),
  耐克斯: protocol(naikes, toCr),
  海信: protocol(toledoDynamic, toCr),
  龙飞: protocol(toledoDynamic, toCr),
  亮腾: protocol(liangteng, line),
  通用: protocol(generic, toCr),
  商米: protocol(plain, toCr),
  沃力: protocol(toledoDynamic, toCr),
  商道: protocol(toledoDynamic, toCr),
  顶尖动态秤: protocol(dingjian, toEtx),
  七华动态秤: protocol(dingjian, toEtx),
};

export const ruleOf = (name: string): FrameRule => (protocols[name] ?? protocols.自动!).rule;

export const commandsOf = (name: string): Commands | null => protocols[name]?.commands ?? null;

export const protocolNames: readonly string[] = [
  '自动', '托利多', '托利多-VIVA', '托利多动态秤', '寺岗', '大华', '大华/建丰/佳顺', '凯丰', '顶尖', '京衡', '容大', '容天', '佐实', '中科英泰', '中科英泰动态秤', '乐衡', '映拓',
  '耐克斯', '海信', '亮腾', '通用', '商米', '沃力', '商道', '有安(DLL)', '七华(DLL)', '龙飞(DLL)',
];
