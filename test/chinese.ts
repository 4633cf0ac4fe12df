import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { LocalizationService } from '../src/l10n/localization-service';
import { shared } from '../src/utils/registry';
import { programFolder } from './program-folder';

const folder = join(programFolder, 'assets/texts');

/** The till's own words instead of their keys, where a test is about what they say. They go with the till of the test. */
export function speakChinese(): void {
  const files = readdirSync(folder).map((file) => JSON.parse(readFileSync(join(folder, file), 'utf8')) as Record<string, { zh: string }>);
  shared(LocalizationService).translations = new Map(files.flatMap((texts) => Object.entries(texts).map(([key, { zh }]) => [key, zh] as const)));
}
