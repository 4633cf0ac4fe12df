import { makeAutoObservable, observableRef } from 'mobx';

type Values<Field extends string> = Readonly<Record<Field, string>>;

/** What is wrong with a value, in the language of the till; null when nothing is. */
export type Rule<Field extends string> = (value: string, values: Values<Field>) => string | null;

/** Texts that are typed in and judged only when they are to be sent. */
export class CheckedForm<Field extends string> {
  values: Values<Field>;
  /** The first field that the last check has refused. */
  fault: { field: Field } | null = null;
  /** What the last check saw: what it found stays until the next one, whatever is typed meanwhile. */
  private checked: Partial<Values<Field>> = {};

  constructor(private readonly rules: Readonly<Record<Field, Rule<Field>>>) {
    this.values = Object.fromEntries(Object.keys(rules).map((field) => [field, ''])) as Values<Field>;
    makeAutoObservable<this, 'checked' | 'rules'>(this, { values: observableRef, checked: observableRef, rules: false }, { deep: false, autoBind: true });
  }

  set(values: Partial<Values<Field>>): void {
    this.values = { ...this.values, ...values };
  }

  check(fields: readonly Field[] = Object.keys(this.rules) as Field[]): boolean {
    this.checked = Object.fromEntries(fields.map((field) => [field, this.values[field]])) as Partial<Values<Field>>;
    const field = fields.find((field) => this.complaint(field) !== null);
    this.fault = field ? { field } : null;
    return !field;
  }

  complaint(field: Field): string | null {
    const value = this.checked[field];
    return value === undefined ? null : this.rules[field](value, { ...this.values, ...this.checked });
  }
}

export const isMobilePhone = (text: string): boolean => /^1[3-9]\d{9}$/.test(text);
