import type { BarcodeScaleDevice, ScalePluItem } from '../../models/label-scale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { GBKEncoderService } from '../printing/gbk-encoder-service';
import type { ScaleProtocol } from './scale-brands';

/** How a product is told to scales that take one line after another and answer nothing. */
export interface PluPackets {
  /** Null where the price is too long for its field: it would push all that follows out of place. */
  write: (item: ScalePluItem, device: Pick<BarcodeScaleDevice, 'prefixCode'>) => Uint8Array | null;
  /** Milliseconds that the scale needs for each. */
  pause: number;
  /** It shows the last one only once it has come again; so long it needs for that before the line ends. */
  repeatsLast?: number;
}

const [start, end] = [0x02, 0x03];

export const pluPackets: { readonly [Protocol in ScaleProtocol]?: PluPackets } = {
  dahua: { write: dahuaLine, pause: 200, repeatsLast: 800 },
  wintec: { write: wintecLine, pause: 120 },
  digi: { write: (item) => framed(item, { plu: 6, price: 8, name: 32 }), pause: 150 },
  taihang: { write: (item) => framed(item, { plu: 5, price: 7, name: 24 }), pause: 100 },
};

/** Whole numbers only: less than nothing has no place in a field either. */
const digits = (value: number, width: number): string | null => {
  const text = String(value);
  return text.length <= width && value >= 0 ? text.padStart(width, '0') : null;
};

/** A control character would end the packet, or begin a command. */
const printable = (name: string): string => name.replace(/\p{Cc}/gu, '');

const bytesOf = (text: string): Uint8Array => new TextEncoder().encode(text);

function dahuaLine({ plu, price, type, commodityName }: ScalePluItem, { prefixCode }: Pick<BarcodeScaleDevice, 'prefixCode'>): Uint8Array | null {
  const cents = digits(Money.yuanToCents(price), 6);
  if (cents === null) return null;
  const prefix = prefixCode.padStart(2, '0').slice(0, 2);
  return bytesOf(`!0V${digits(plu, 4)}A${digits(plu, 7)}${cents}${type}00000000${prefix}${'0'.repeat(46)}B${zonedName(commodityName)}CDE\r\n`);
}

/** Each character as the two numbers of its place in the national table; those outside it are left out. */
function zonedName(name: string): string {
  const wide = printable(name).replace(/[!-~]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) + 0xfee0)).replaceAll(' ', '\u3000');
  const bytes = shared(GBKEncoderService).encode(wide);
  let zoned = '';
  for (let place = 0; place < bytes.length; place += 2) {
    const pair = [bytes[place]! - 160, bytes[place + 1]! - 160];
    if (pair.every((number) => number >= 1 && number <= 94)) zoned += pair.map((number) => digits(number, 2)).join('');
  }
  return zoned;
}

function wintecLine({ plu, price, type, commodityName }: ScalePluItem): Uint8Array | null {
  const cents = digits(Money.yuanToCents(price), 6);
  const name = [...printable(commodityName)].slice(0, 20).join('');
  return cents === null ? null : bytesOf(`PLU${digits(plu, 4)},PRICE${cents},UNIT${type ? 'PC' : 'KG'},NAME${name}\r\n`);
}

function framed({ plu, price, type, commodityName }: ScalePluItem, widths: { plu: number; price: number; name: number }): Uint8Array | null {
  const cents = digits(Money.yuanToCents(price), widths.price);
  return cents === null ? null : Uint8Array.of(start, ...bytesOf(digits(plu, widths.plu) + cents + type), ...cutName(commodityName, widths.name), end);
}

/** As many whole characters as fit: half a one would take the end of the packet with it. */
function cutName(name: string, length: number): number[] {
  const bytes: number[] = [];
  for (const character of printable(name)) {
    const more = shared(GBKEncoderService).encode(character);
    if (bytes.length + more.length > length) break;
    bytes.push(...more);
  }
  return bytes;
}
