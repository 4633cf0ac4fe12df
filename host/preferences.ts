/*
 * Keeps the settings in memory and as one JSON file. The first load reads the file, else the copy
 * before it, else starts empty; later loads answer from memory. Writes take turns, because each
 * one merges its changes into the result of the one before and replaces the whole file.
 */
import { copyFile, readFile } from 'node:fs/promises';
import type { PreferencesPlatform, StoredPreference } from '../src/platform/preferences';
import { Turns } from '../src/utils/turns';
import { replaceFile } from './files';

/** One JSON file, with the copy before it in case the file itself cannot be read. */
export class PreferencesHost implements PreferencesPlatform {
  private values: Record<string, StoredPreference> | undefined;
  private readonly turns = new Turns();

  constructor(private readonly path: string) {}

  async load(): Promise<Record<string, StoredPreference>> {
    this.values ??= (await this.read(this.path)) ?? (await this.read(`${this.path}.previous`)) ?? {};
    return this.values;
  }

  write(changes: Record<string, StoredPreference | null>): Promise<void> {
    return this.turns.take(() => this.store(changes));
  }

  private async store(changes: Record<string, StoredPreference | null>): Promise<void> {
    const next = { ...(await this.load()) };
    for (const [key, change] of Object.entries(changes)) {
      // A change of null removes the key; keys that are not named stay as they are.
      if (change) next[key] = change;
      else delete next[key];
    }
    // Only a readable file becomes the copy. A damaged one would overwrite the last good state.
    if (await this.read(this.path)) await copyFile(this.path, `${this.path}.previous`);
    await replaceFile(this.path, JSON.stringify(next, null, 1));
    // Set last, so that a failed write leaves the memory at the old values.
    this.values = next;
  }

  private async read(path: string): Promise<Record<string, StoredPreference> | null> {
    try {
      // Editors on Windows may put a mark before it.
      const stored: unknown = JSON.parse((await readFile(path, 'utf8')).replace(/^\uFEFF/, ''));
      return stored && typeof stored === 'object' && !Array.isArray(stored) ? (stored as Record<string, StoredPreference>) : null;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.log(`⚠️ settings file not readable: ${path}: ${String(error)}`);
      return null;
    }
  }
}
