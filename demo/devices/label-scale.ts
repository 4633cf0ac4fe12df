import type { Socket } from 'node:net';
import type { PreferencesPlatform } from '../../src/platform/preferences';
import type { Records } from '../records';
import { NetworkDevice } from './network-device';

export type ScaleGoods = {
  plu: number;
  name: string;
  /** In yuan: of a kilogram, or of a piece. */
  price: number;
  isCounted: boolean;
};

/** A line as most label scales of the trade take it: numbers in fixed places, and the name at the end. */
const line = /^!0V(\d{4})A\d{7}(\d{6})(\d)0{8}\d{2}0{46}B(\d*)CDE$/;

const gbk = new TextDecoder('gbk');

/** Two digits each for the row and the column of a character. */
const nameOf = (zoned: string): string => gbk.decode(Uint8Array.from(zoned.match(/\d\d/g) ?? [], (digits) => Number(digits) + 160)).normalize('NFKC');

/** A scale in the network that prints labels by the prices that it was sent. */
export class DemoLabelScale extends NetworkDevice {
  readonly goods = new Map<number, ScaleGoods>();
  /** The numbers of each download, in the order in which they came. */
  readonly downloads: number[][] = [];
  /** It hangs up after so many lines of a download. */
  endsAfter = Infinity;
  private memory: Records | undefined;

  /** What it was sent outlives its power. */
  remember(memory: Records): void {
    this.memory = memory;
    for (const goods of memory.all()) this.goods.set(Number(goods.plu), goods as unknown as ScaleGoods);
  }

  protected listen(socket: Socket): void {
    const download: number[] = [];
    this.downloads.push(download);
    let rest = '';
    socket.setEncoding('latin1');
    socket.on('data', (text: string) => {
      const lines = (rest + text).split('\r\n');
      rest = lines.pop()!;
      for (const each of lines) {
        if (download.length >= this.endsAfter) return void socket.destroy();
        this.store(each, download);
      }
    });
  }

  /** What it does not understand it passes over, without a word. */
  private store(text: string, download: number[]): void {
    const [, plu, price, kind, name] = line.exec(text) ?? [];
    if (!plu) return;
    download.push(Number(plu));
    const goods: ScaleGoods = { plu: Number(plu), name: nameOf(name!), price: Number(price) / 100, isCounted: kind !== '0' };
    const known = this.memory?.find({ plu });
    if (known) this.memory!.change(known, goods);
    else this.memory?.add(goods);
    this.goods.set(goods.plu, goods);
  }
}

/** Gives the till this scale, unless it has one of its own, and has it follow the shop's prices. */
export async function connectLabelScale({ port }: DemoLabelScale, preferences: PreferencesPlatform): Promise<void> {
  const { barcode_scales: known, barcode_scale_auto_sync: follows } = await preferences.load();
  const scales = JSON.parse(String(known?.value ?? '[]')) as { id?: unknown }[];
  if (scales.some(({ id }) => id !== 'demo')) return;
  const scale = { name: '演示条码秤', brand: '大华', ...scales[0], id: 'demo', ip1: '127', ip2: '0', ip3: '0', ip4: '1', port: String(port) };
  await preferences.write({
    barcode_scales: { type: 'string', value: JSON.stringify([scale]) },
    barcode_scale_auto_sync: follows ?? { type: 'bool', value: true },
  });
}
