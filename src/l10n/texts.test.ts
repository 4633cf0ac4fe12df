/*
 * Checks the text files themselves, without starting the till. All are read once, kept raw beside
 * their file names, and merged into one table for the comparison of languages.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { programFolder } from '../../test/program-folder';

type Texts = Record<string, Record<'zh' | 'en' | 'ug', string>>;

const folder = join(programFolder, 'assets/texts');
const files = readdirSync(folder).map((file) => ({ file, text: readFileSync(join(folder, file), 'utf8') }));
const texts = Object.assign({}, ...files.map(({ text }) => JSON.parse(text) as Texts)) as Texts;

test('every text exists in all three languages, with the same places to fill', () => {
  const gaps: string[] = [];
  // Sorted, since word order differs between languages; a place used twice counts twice.
  const places = (text: string): string => [...text.matchAll(/\{\w+\}/g)].toSorted().join();
  for (const [key, { zh, en, ug }] of Object.entries(texts)) {
    if (!zh || !en || !ug) gaps.push(`${key}: a language is missing`);
    else if (places(zh) !== places(en) || places(zh) !== places(ug)) gaps.push(`${key}: the places in braces differ`);
  }
  expect(gaps).toEqual([]);
});

test('no key has two texts', () => {
  // Searches the raw text, because parsing and merging keep only the last of two equal keys.
  // Language names are followed by a string, not a brace, and so do not match.
  const keys = files.flatMap(({ file, text }) => [...text.matchAll(/"([\w.]+)"\s*:\s*\{/g)].map(([, key]) => ({ file, key })));
  const twice = keys.filter(({ key }, index) => keys.findIndex((other) => other.key === key) !== index);
  expect(twice).toEqual([]);
});
