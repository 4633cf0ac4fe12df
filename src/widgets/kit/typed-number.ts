export interface NumberRule {
  /** Digits behind the point, at the most; 0 for whole numbers. Any when absent. */
  decimals?: number;
  /** 0 unless another stands here: nothing that is typed into a form is below zero. */
  least?: number;
  /** Ten digits unless another stands here: the server's columns hold no more. */
  most?: number;
}

const largest = 99_999_999.99;

/** What a typed number means: null where nothing was typed, NaN where it cannot be read or is not allowed. It is never guessed. */
export function typedNumber(text: string, { decimals = Infinity, least = 0, most = largest }: NumberRule = {}): number | null {
  const typed = text.trim();
  if (!typed) return null;
  const [, behind = ''] = /^-?\d+(?:\.(\d*))?$/.exec(typed) ?? [typed, null];
  const value = Number(typed);
  return behind === null || behind.length > decimals || value < least || value > most ? NaN : value;
}

/** The first of some fields whose number cannot be read, for the message that names it. */
export const firstUnreadable = <Field extends string>(fields: Readonly<Record<Field, number | null>>): Field | null => (Object.keys(fields) as Field[]).find((field) => Number.isNaN(fields[field])) ?? null;
