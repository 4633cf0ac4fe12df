import { once } from 'node:events';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import type { PreferencesPlatform } from '../../src/platform/preferences';
import { Paper, type Slip } from './paper';

/** A receipt printer in the network, whose slips can be read. */
export class DemoPrinter {
  /** The oldest first. */
  readonly slips: Slip[] = [];
  /** How often the drawer was told to open. */
  drawerPulses = 0;
  /** All bytes of each job. */
  readonly jobs: Uint8Array[] = [];
  port = 0;
  private server: Server | undefined;
  private readonly lines = new Set<Socket>();

  /** On paper of 80 mm; one of 58 mm has 32 columns. */
  constructor(private readonly columns = 48) {}

  /** At the same address as before, where it had one. */
  async plugIn(): Promise<void> {
    this.server = createServer((line) => void this.print(line));
    this.server.listen(this.port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
  }

  /** In the middle of a slip, if there is one. */
  async unplug(): Promise<void> {
    const { server } = this;
    if (!server) return;
    this.server = undefined;
    for (const line of this.lines) line.destroy();
    server.close();
    await once(server, 'close');
  }

  private async print(line: Socket): Promise<void> {
    this.lines.add(line);
    const job = await buffer(line).catch(() => Buffer.of());
    this.lines.delete(line);
    if (job.length === 0) return;
    this.jobs.push(job);
    const { slips, drawerPulses } = new Paper(this.columns, job);
    this.slips.push(...slips);
    this.drawerPulses += drawerPulses;
  }
}

const prefix = 'printer_config_';
const key = `${prefix}demo`;

/** Gives the till this printer for its receipts, unless it has one of its own. What was set for it stays, but for its place. */
export async function connectPrinter({ port }: DemoPrinter, preferences: PreferencesPlatform): Promise<void> {
  const stored = await preferences.load();
  if (Object.keys(stored).some((name) => name.startsWith(prefix) && name !== key)) return;
  const usual = { id: 'demo', name: '演示小票打印机', type: 'PrinterType.receipt', connectionMode: 'ConnectionMode.network', paperWidth: 80, autoCut: true, openCashDrawer: true };
  const known = JSON.parse(String(stored[key]?.value ?? '{}')) as object;
  await preferences.write({ [key]: { type: 'string', value: JSON.stringify({ ...usual, ...known, ipAddress: '127.0.0.1', port }) } });
}
