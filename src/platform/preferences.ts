import { observable, type ObservableMap, runInAction } from 'mobx';

export type PreferenceType = 'bool' | 'int' | 'double' | 'string' | 'strings';
export type PreferenceValue = boolean | number | string | string[];

/** A value with its kind, so that the real 4.0 does not come back as the integer 4. */
export interface StoredPreference {
  type: PreferenceType;
  value: PreferenceValue;
}

export interface PreferencesPlatform {
  load(): Promise<Record<string, StoredPreference>>;
  /** Writes the given keys in one step; null removes a key. Returns once they are on the disk. */
  write(changes: Record<string, StoredPreference | null>): Promise<void>;
}

/**
 * The device's own settings. They are read once, when the program starts, so reading one never waits;
 * a write changes the value at once and returns when it is stored. Whoever observes a reading follows it.
 */
export class Preferences {
  private constructor(
    private readonly store: PreferencesPlatform,
    private readonly values: ObservableMap<string, StoredPreference>,
  ) {}

  static async load(store: PreferencesPlatform): Promise<Preferences> {
    return new Preferences(store, observable.map(await store.load(), { deep: false }));
  }

  getBool(key: string): boolean | null {
    const stored = this.values.get(key);
    return stored?.type === 'bool' ? (stored.value as boolean) : null;
  }

  getInt(key: string): number | null {
    const stored = this.values.get(key);
    return stored?.type === 'int' ? (stored.value as number) : null;
  }

  /** An integer reads as a real too. */
  getDouble(key: string): number | null {
    const stored = this.values.get(key);
    return stored?.type === 'double' || stored?.type === 'int' ? (stored.value as number) : null;
  }

  getString(key: string): string | null {
    const stored = this.values.get(key);
    return stored?.type === 'string' ? (stored.value as string) : null;
  }

  getStrings(key: string): string[] | null {
    const stored = this.values.get(key);
    return stored?.type === 'strings' ? [...(stored.value as string[])] : null;
  }

  has(key: string): boolean {
    return this.values.has(key);
  }

  keys(): string[] {
    return [...this.values.keys()];
  }

  setBool(key: string, value: boolean): Promise<void> {
    return this.set({ [key]: { type: 'bool', value } });
  }

  setInt(key: string, value: number): Promise<void> {
    return this.set({ [key]: { type: 'int', value: Math.trunc(value) } });
  }

  setDouble(key: string, value: number): Promise<void> {
    return this.set({ [key]: { type: 'double', value } });
  }

  setString(key: string, value: string): Promise<void> {
    return this.set({ [key]: { type: 'string', value } });
  }

  setStrings(key: string, value: readonly string[]): Promise<void> {
    return this.set({ [key]: { type: 'strings', value: [...value] } });
  }

  remove(...keys: string[]): Promise<void> {
    return this.set(Object.fromEntries(keys.map((key) => [key, null])));
  }

  /** Several keys in one step: all of them are stored, or none. */
  set(changes: Record<string, StoredPreference | null>): Promise<void> {
    runInAction(() => {
      for (const [key, change] of Object.entries(changes)) {
        if (change) this.values.set(key, change);
        else this.values.delete(key);
      }
    });
    return this.store.write(changes);
  }
}
