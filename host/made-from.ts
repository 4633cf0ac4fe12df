import { createHash } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { absent, replaceFile } from './files';

/**
 * Makes the content of a folder anew where its sources are others than those that it was made from. These are noted there
 * last, so that half a content counts as none; an older program that comes back counts as another one.
 */
export async function makeFrom(program: string, sources: readonly string[], folder: string, make: () => unknown): Promise<void> {
  const mark = join(folder, 'made-from');
  const digest = digestOf(program, sources);
  if ((await readFile(mark, 'utf8').catch(absent(''))) === digest) return;
  await mkdir(folder, { recursive: true });
  await rm(mark, { force: true });
  await make();
  await replaceFile(mark, digest);
}

/** Of names, sizes and times: to read all contents would slow each start. */
function digestOf(program: string, sources: readonly string[]): string {
  const hash = createHash('sha256');
  for (const path of sources.flatMap((source) => filesBelow(program, source)).sort()) {
    const { size, mtimeMs } = statSync(join(program, path));
    hash.update(`${path} ${size} ${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

function filesBelow(program: string, source: string): string[] {
  if (!statSync(join(program, source)).isDirectory()) return [source];
  const entries = readdirSync(join(program, source), { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name).slice(program.length + 1));
}
