/*
 * Reads the style sheets and TypeScript sources under `src`, gathers the custom properties they
 * define, and lists each `var()` that names another, with its path.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { programFolder } from '../../test/program-folder';

test('no style names a token that does not exist', () => {
  const folder = join(programFolder, 'src');
  const sources = (readdirSync(folder, { recursive: true }) as string[]).filter((path) => /\.(css|tsx?)$/.test(path)).map((path) => ({ path, text: readFileSync(join(folder, path), 'utf8') }));
  // The optional quote also finds properties set as quoted keys in style objects.
  const defined = new Set(sources.flatMap(({ text }) => [...text.matchAll(/(--[\w-]+)'?:/g)].map(([, name]) => name)));
  // Names beginning with `--mantine-` are passed over.
  const unknown = sources.flatMap(({ path, text }) => [...text.matchAll(/var\((--(?!mantine-)[\w-]+)/g)].filter(([, name]) => !defined.has(name)).map(([, name]) => `${path}: ${name}`));
  expect(unknown).toEqual([]);
});
