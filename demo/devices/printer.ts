import type { Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import type { PreferencesPlatform } from '../../src/platform/preferences';
import { NetworkDevice } from './network-device';
import { Paper, type Slip } from './paper';

/** Prints what it is sent in one go. */
export abstract class NetworkPrinter extends NetworkDevice {
  /** All bytes of each job. */
  readonly jobs: Uint8Array[] = [];

  protected async listen(line: Socket): Promise<void> {
    const job = await buffer(line).catch(() => Buffer.of());
    if (job.length === 0) return;
    this.jobs.push(job);
    this.print(job);
  }

  protected abstract print(job: Uint8Array): void;
}

/** A receipt printer, whose slips can be read. */
export class DemoPrinter extends NetworkPrinter {
  /** The oldest first. */
  readonly slips: Slip[] = [];
  /** How often the drawer was told to open. */
  drawerPulses = 0;

  /** On paper of 80 mm; one of 58 mm has 32 columns. */
  constructor(private readonly columns = 48) {
    super();
  }

  protected print(job: Uint8Array): void {
    const { slips, drawerPulses } = new Paper(this.columns, job);
    this.slips.push(...slips);
    this.drawerPulses += drawerPulses;
  }
}

const prefix = 'printer_config_';

/** What printers of the demo begin with. */
const ours = `${prefix}demo`;

const usual = {
  receipt: { id: 'demo', name: '演示小票打印机', type: 'PrinterType.receipt', paperWidth: 80, autoCut: true, openCashDrawer: true },
  label: { id: 'demo_label', name: '演示标签打印机', type: 'PrinterType.label', paperWidth: 40, labelBrandId: 'other_tspl' },
};

/** Gives the till this printer, unless it has only some of its own. What was set for it stays, but for its place: that is another at each start. */
export async function connectPrinter({ port }: NetworkPrinter, preferences: PreferencesPlatform, type: keyof typeof usual = 'receipt'): Promise<void> {
  const stored = await preferences.load();
  const key = prefix + usual[type].id;
  if (!stored[key] && Object.keys(stored).some((name) => name.startsWith(prefix) && !name.startsWith(ours))) return;
  const known = JSON.parse(String(stored[key]?.value ?? '{}')) as object;
  await preferences.write({ [key]: { type: 'string', value: JSON.stringify({ ...usual[type], connectionMode: 'ConnectionMode.network', ...known, ipAddress: '127.0.0.1', port }) } });
}
