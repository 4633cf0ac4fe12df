import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { makeFrom } from './made-from';

const sources = ['src', 'index.html', 'customer-display.html', 'vite.config.ts', 'package-lock.json'];

/** Builds the page into the folder, unless what lies there was made from these sources. */
export function buildPage(program: string, page: string): Promise<void> {
  return makeFrom(program, sources, page, () => {
    console.log('building the page');
    // In a process of its own: the tools would stay in the till's memory. Two tills may build at once, each into its own folder.
    execFileSync(process.execPath, [join(program, 'node_modules/vite/bin/vite.js'), 'build', '--bypass-lock', '--logLevel', 'warn', '--outDir', page], { cwd: program, stdio: 'inherit' });
  });
}
