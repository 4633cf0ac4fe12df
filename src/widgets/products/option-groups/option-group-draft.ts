/*
 * Holds the option groups of one kind together with the form for the one being entered or edited.
 * `load` fills the list, `begin`, `open` and `useTemplate` fill the form, and the setters change
 * it as somebody types. Numbers stay text until `read` turns the form into a group or into a
 * message with the field at fault. Its group then goes to `save`, which stores it, reloads the
 * list and opens the stored version.
 */
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { deleteOptionGroup, type OptionGroup, type OptionKind, readOptionGroups, saveOptionGroup } from '../../../services/products/option-groups';
import { Money } from '../../../utils/money';
import { Latest } from '../../kit/latest';
import { typedNumber } from '../../kit/typed-number';

/** An option as it is typed. */
export interface OptionLine {
  /** Tells the lines apart. */
  key: number;
  /**
   * Null for an option that is not stored yet; `read` passes it on unchanged.
   */
  id: number | null;
  name: string;
  /**
   * Text as typed, so that a half-typed number survives; `read` makes it a number.
   */
  extra: string;
  isMulti: boolean;
}

export const kindName = (kind: OptionKind): string => S(`option_groups.${kind}`);

let lastKey = 0;

/**
 * `key` comes after the spread, so each line made here gets a fresh one whatever `values` holds.
 */
const line = (values: Partial<OptionLine> = {}): OptionLine => ({ id: null, name: '', extra: '0.00', isMulti: false, ...values, key: ++lastKey });

/** To the last digit, where there are more than two. */
const priceText = (yuan: number): string => (Money.yuanToCents(yuan) / 100 === yuan ? Money.format(yuan) : String(yuan));

/** The groups of one kind, and the one that is being entered or edited. */
export class OptionGroupDraft {
  readonly groups = new Latest<readonly OptionGroup[]>(true);
  /** Null while a new one is entered. */
  id: number | null = null;
  name = '';
  count = '1';
  isRequired: boolean;
  lines: readonly OptionLine[] = [line()];
  /** Nothing can be changed meanwhile. */
  isSaving = false;

  constructor(readonly kind: OptionKind) {
    this.isRequired = kind === 'spec';
    // `lines` is observed by reference: replace the array, since a change inside it would redraw
    // nothing. `autoBind` lets methods such as `begin` and `load` be passed as bare handlers.
    makeAutoObservable(this, { groups: false, kind: false, lines: observableRef }, { deep: false, autoBind: true });
  }

  load(): Promise<void> {
    return this.groups.ask(() => readOptionGroups(this.kind));
  }

  begin(): void {
    Object.assign(this, { id: null, name: '', count: '1', isRequired: this.kind === 'spec', lines: [line()] });
  }

  open({ id, name, count, isRequired, options }: OptionGroup): void {
    const lines = options.map((option) => line({ ...option, extra: priceText(option.extra) }));
    // A group without options still gets one blank line, because `read` counts on a first line to
    // point at.
    Object.assign(this, { id, name, count: String(count), isRequired, lines: lines.length ? lines : [line()] });
  }

  set(changes: Partial<Pick<OptionGroupDraft, 'name' | 'count' | 'isRequired'>>): void {
    Object.assign(this, changes);
  }

  setLine(key: number, changes: Partial<OptionLine>): void {
    this.lines = this.lines.map((line) => (line.key === key ? { ...line, ...changes } : line));
  }

  addLine(): void {
    this.lines = [...this.lines, line()];
  }

  /**
   * Does not guard the last line itself; the panel disables the button when one is left.
   */
  removeLine(key: number): void {
    this.lines = this.lines.filter((line) => line.key !== key);
  }

  /** A name that was typed stays. */
  useTemplate(name: string, options: readonly string[]): void {
    if (!this.name.trim()) this.name = name;
    this.lines = options.map((option) => line({ name: option }));
  }

  /** What stands there; where it cannot be stored, why, and the name of the field that is to be put right. */
  read(): OptionGroup | { message: string; field: string } {
    const kind = kindName(this.kind);
    const name = this.name.trim();
    if (!name) return { field: 'name', message: S('option_groups.name_missing', { kind }) };
    // Lines with a blank name are dropped, whatever else they hold.
    const named = this.lines.filter((line) => line.name.trim());
    if (!named.length) return { field: `name ${this.lines[0]!.key}`, message: S('option_groups.options_missing', { kind }) };
    const count = typedNumber(this.count, { decimals: 0, least: -Infinity }) ?? 1;
    if (Number.isNaN(count)) return { field: 'count', message: S('common.number_unreadable', { name: S('option_groups.count') }) };
    const options = named.map(({ id, name, extra, isMulti }) => ({ id, name: name.trim(), extra: typedNumber(extra, { least: -Infinity }) ?? 0, isMulti }));
    // `options` and `named` share their indexes, but `lines` may not. With keys 4, 5 and 6, where
    // 5 is blank and the extra of 6 is unreadable, the index is 1 and the field is `extra 6`.
    const unreadable = options.findIndex(({ extra }) => Number.isNaN(extra));
    if (unreadable >= 0) return { field: `extra ${named[unreadable]!.key}`, message: S('common.number_unreadable', { name: `${options[unreadable]!.name} ${S('option_groups.extra')}` }) };
    return { id: this.id, name, isRequired: this.isRequired, count, options };
  }

  /** The saved group is the one that is edited from then on. */
  save(group: OptionGroup): Promise<void> {
    return this.alone(async () => {
      const id = await saveOptionGroup(this.kind, group);
      // Reloading first gives new options their stored ids, so the next save does not send them as
      // new again. If the list lacks the group, the form keeps its text and takes just the id.
      await this.load();
      const saved = this.groups.answer?.find((other) => other.id === id);
      runInAction(() => (saved ? this.open(saved) : (this.id = id)));
    });
  }

  delete(id: number): Promise<void> {
    return this.alone(async () => {
      await deleteOptionGroup(this.kind, id);
      // Only the group standing in the form empties it; after deleting another, what was typed
      // stays.
      if (this.id === id) this.begin();
      await this.load();
    });
  }

  dispose(): void {
    this.groups.dispose();
  }

  /**
   * `isSaving` falls again on failure too, and the error goes on to the caller, which has to show
   * it.
   */
  private async alone(work: () => Promise<void>): Promise<void> {
    this.isSaving = true;
    try {
      await work();
    } finally {
      runInAction(() => (this.isSaving = false));
    }
  }
}
