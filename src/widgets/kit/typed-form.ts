import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type NumberRule, typedNumber } from './typed-number';

/** A number in a form. */
export interface TypedNumber extends NumberRule {
  label: TextKey;
  /** What an empty field means; without it, one has to be filled in. */
  otherwise?: number;
  /** What is said of a number that is not allowed, where its name alone does not tell why. */
  fault?: TextKey;
}

type Numbers<Entry> = { readonly [Name in keyof Entry]?: TypedNumber };

/** What was changed, numbers as such. */
export type TypedChanges<Entry, Given extends Numbers<Entry>> = { [Name in keyof Entry]?: Name extends keyof Given ? number : Entry[Name] };

/**
 * What stands in a form, beside what it began with. Only what differs is read, so that a save undoes nothing that others
 * have changed, and no number is rounded that nobody touched. A new record takes all of it.
 *
 *     const [form] = useState(() => new TypedForm({ name: level.levelName, rate: '8.5' }, { rate: { label: '…', least: 1 } }));
 *     await form.save((changes) => update(level.id, changes));
 */
export class TypedForm<Entry extends object, Given extends Numbers<Entry>> {
  fault: { field: keyof Entry; message: string } | null = null;
  isSaving = false;
  private begun: Entry;

  constructor(
    public entry: Entry,
    readonly numbers: Given,
    private readonly isNew = false,
  ) {
    this.begun = entry;
    makeAutoObservable<this, 'begun' | 'isNew'>(this, { entry: observableRef, fault: observableRef, begun: observableRef, numbers: false, isNew: false }, { deep: false, autoBind: true });
  }

  get isTouched(): boolean {
    return Object.keys(this.entry).some((name) => this.entry[name as keyof Entry] !== this.begun[name as keyof Entry]);
  }

  /** What is stored has changed, or was saved a moment ago. */
  begin(entry: Entry): void {
    this.entry = this.begun = entry;
    this.fault = null;
  }

  set(changes: Partial<Entry>): void {
    this.entry = { ...this.entry, ...changes };
    if (this.fault && this.fault.field in changes) this.fault = null;
  }

  /** Answers false, for whoever goes no further. */
  refuse(field: keyof Entry, message: string): false {
    this.fault = { field, message };
    return false;
  }

  /** Null where a number cannot be read; the form then shows which. */
  read(): TypedChanges<Entry, Given> | null {
    const changes: Partial<Record<keyof Entry, unknown>> = {};
    for (const name of Object.keys(this.entry) as (keyof Entry)[]) {
      const value = this.entry[name];
      if (!this.isNew && value === this.begun[name]) continue;
      const rule = this.numbers[name];
      const number = rule && (typedNumber(String(value), rule) ?? rule.otherwise ?? NaN);
      if (Number.isNaN(number)) return this.refuse(name, S(rule!.fault ?? 'common.number_unreadable', { name: S(rule!.label) })) || null;
      changes[name] = number ?? value;
    }
    return changes as TypedChanges<Entry, Given>;
  }

  /** Once at a time; answers whether it is saved. What `store` throws is the caller's to tell: all that was typed still stands. */
  async save(store: (changes: TypedChanges<Entry, Given>) => Promise<unknown>): Promise<boolean> {
    const changes = this.isSaving ? null : this.read();
    if (!changes) return false;
    this.isSaving = true;
    try {
      await store(changes);
      return true;
    } finally {
      this.isSaving = false;
    }
  }
}
