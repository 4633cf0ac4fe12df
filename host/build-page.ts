import { execFileSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** What the page is made from. */
const sources = ['src', 'index.html', 'customer-display.html', 'vite.config.ts', 'package-lock.json'];

/** Builds the page into the folder, unless what lies there is newer than all its sources. */
export function buildPage(program: string, page: string): void {
  const built = statSync(join(page, 'index.html'), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (sources.every((source) => newest(join(program, source)) < built)) return;
  console.log('building the page');
  // In a process of its own: the tools would stay in the till's memory. Two tills may build at once, each into its own folder.
  execFileSync(process.execPath, [join(program, 'node_modules/vite/bin/vite.js'), 'build', '--bypass-lock', '--logLevel', 'warn', '--outDir', page], { cwd: program, stdio: 'inherit' });
}

/** A folder counts too: its own time tells of a file that was removed. */
function newest(path: string): number {
  const entry = statSync(path);
  const inside = entry.isDirectory() ? (readdirSync(path, { recursive: true }) as string[]) : [];
  return Math.max(entry.mtimeMs, ...inside.map((name) => statSync(join(path, name)).mtimeMs));
}
