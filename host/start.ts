import { join } from 'node:path';
import { buildAssets } from './build-assets';
import { Machine } from './machine';
import { HostServer } from './server';

const program = join(import.meta.dirname, '..');
await buildAssets(program);
const machine = new Machine({ data: process.env.TILL_DATA ?? join(program, 'data'), program, server: process.env.TILL_SERVER ?? 'http://127.0.0.1:5181' }, (code) => void stop(code));
const server = new HostServer(machine, join(program, 'dist/page'));

async function stop(code: number): Promise<void> {
  await server.close();
  process.exit(code);
}

process.on('SIGINT', () => void stop(0));
process.on('SIGTERM', () => void stop(0));
console.log(`ready ${await server.listen(Number(process.env.TILL_PORT ?? 5180))}`);
