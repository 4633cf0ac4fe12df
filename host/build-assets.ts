/*
 * Builds dist/assets out of the assets folder by way of makeFrom. Ready files are copied as they
 * are, translations are regrouped from one entry a key to one file a language, and SQL scripts are
 * joined in the order of their names. This code is listed among the sources, next to the assets it
 * works on.
 */
import { cp, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from './files';
import { makeFrom } from './made-from';

/** By key and language. */
type Texts = Record<string, Record<string, string>>;

/**
 * Puts the assets into the form in which the till reads them. Each subsystem keeps its texts and its tables in
 * a file of its own; here they become one file a language and one schema script.
 */
export function buildAssets(program: string): Promise<void> {
  const source = join(program, 'assets');
  const target = join(program, 'dist/assets');
  return makeFrom(program, ['assets', 'host/build-assets.ts'], target, async () => {
    // The copy is finished before the joined files are written, so a joined file wins over a
    // copied one at the same path.
    await cp(join(source, 'files'), target, { recursive: true });
    await Promise.all([joinTexts(join(source, 'texts'), join(target, 'locales')), joinSchema(join(source, 'schema'), target)]);
  });
}

async function joinTexts(source: string, target: string): Promise<void> {
  const files = await filesIn(source, '.json');
  // When two files hold the same key, the later file's entry replaces the whole earlier one; their
  // languages are not merged.
  const texts = Object.assign({}, ...files.map(textsOf)) as Texts;
  const languages = new Set(Object.values(texts).flatMap((translated) => Object.keys(translated)));
  for (const language of languages) {
    // A key without a text in this language gets undefined, which JSON.stringify drops, so the
    // file simply lacks that key.
    const translations = Object.fromEntries(Object.entries(texts).map(([key, translated]) => [key, translated[language]]));
    await replaceFile(join(target, `${language}.json`), JSON.stringify(translations));
  }
}

function textsOf({ name, text }: { name: string; text: string }): Texts {
  try {
    return JSON.parse(text) as Texts;
  } catch (error) {
    // The parser's own message does not say which file is broken.
    throw new Error(`assets/texts/${name}: ${(error as Error).message}`, { cause: error });
  }
}

async function joinSchema(source: string, target: string): Promise<void> {
  const scripts = await filesIn(source, '.sql');
  const catering = scripts.filter(({ name }) => name === 'catering.sql');
  const main = scripts.filter(({ name }) => name !== 'catering.sql');
  const joined = (parts: typeof scripts): string => parts.map(({ text }) => text.trim()).join('\n\n');
  await replaceFile(join(target, 'lib/database/local_database_schema.sql'), joined(main));
  await replaceFile(join(target, 'lib/catering/legacy/database/schema.sql'), joined(catering));
}

async function filesIn(folder: string, ending: string): Promise<{ name: string; text: string }[]> {
  // Sorting fixes the order whatever the file system returns. It compares characters, not numbers:
  // 10.sql comes before 2.sql.
  const names = (await readdir(folder)).filter((name) => name.endsWith(ending)).sort();
  return Promise.all(names.map(async (name) => ({ name, text: await readFile(join(folder, name), 'utf8') })));
}
