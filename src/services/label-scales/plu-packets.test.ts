/*
 * Checks, byte for byte, what each scale protocol is sent for a product. One sample product is
 * varied per case, run through the writer of its protocol and decoded back to text, so that
 * expectations can be written as strings. A null from the writer passes through undecoded and
 * stands for a refused price.
 */
import { expect, test } from 'vitest';
import type { ScalePluItem } from '../../models/label-scale';
import { pluPackets } from './plu-packets';

const item = (values: Partial<ScalePluItem>): ScalePluItem => ({ productId: 1, plu: 12, barcode: '', price: 9.8, commodityName: '苹果', type: 0, unit: 'kg', categoryCode: null, ...values });

const written = (protocol: keyof typeof pluPackets, values: Partial<ScalePluItem> = {}, prefixCode = '22'): string | null => {
  // The assertion holds only for protocols that have an entry in the table; 'aclas', for one, has
  // none and would throw here.
  const bytes = pluPackets[protocol]!.write(item(values), { prefixCode });
  return bytes && new TextDecoder(protocol === 'digi' || protocol === 'taihang' ? 'gbk' : 'utf-8').decode(bytes);
};

const dahua = (head: string, name: string): string => `!0V${head}${'0'.repeat(46)}B${name}CDE\r\n`;

// Names are cut by different measures. Wintec counts 20 characters, so an emoji takes one place.
// Digi counts 32 GBK bytes: after "A", fifteen two-byte characters make 31, and a sixteenth would
// make 33.
test.each<[keyof typeof pluPackets, Partial<ScalePluItem>, string]>([
  ['dahua', {}, dahua('0012A000001200098000000000022', '38272591')],
  ['dahua', { plu: 1, price: 0.01, type: 1, commodityName: 'A1' }, dahua('0001A000000100000110000000022', '03330317')],
  // A space is a wide one; a line feed and what the national table lacks are left out; what no table has becomes a question mark.
  ['dahua', { commodityName: '苹 \n果鎔😀' }, dahua('0012A000001200098000000000022', '38270101259103310331')],
  ['wintec', {}, 'PLU0012,PRICE000980,UNITKG,NAME苹果\r\n'],
  ['wintec', { plu: 7, price: 12.5, type: 1, commodityName: `${'苹'.repeat(19)}😀果\r\n` }, `PLU0007,PRICE001250,UNITPC,NAME${'苹'.repeat(19)}😀\r\n`],
  ['digi', { plu: 7, price: 12.5, type: 1, commodityName: '苹'.repeat(20) }, `\x02000007000012501${'苹'.repeat(16)}\x03`],
  ['digi', { commodityName: `A${'苹'.repeat(20)}` }, `\x02000012000009800A${'苹'.repeat(15)}\x03`],
  ['taihang', { plu: 7, price: 12.5, commodityName: '\x03苹'.repeat(20) }, `\x020000700012500${'苹'.repeat(12)}\x03`],
])('%s: %o', (protocol, values, expected) => expect(written(protocol, values)).toBe(expected));

test('a barcode begins with two digits', () => {
  // The prefix follows 30 characters: 3 of "!0V", 4 of number, "A", 7 of number, 6 of price, 1 of
  // type and 8 zeros.
  const prefixes = ['2', '221'].map((prefix) => written('dahua', {}, prefix)!.slice(30, 32));
  expect(prefixes).toEqual(['02', '22']);
});

test('a price that is longer than its field shifts nothing', () => {
  // The largest amounts in cents that fill 6, 6, 8 and 7 digits; one cent more needs another
  // digit.
  const longest = { dahua: 9999.99, wintec: 9999.99, digi: 999_999.99, taihang: 99_999.99 };
  for (const [protocol, price] of Object.entries(longest) as [keyof typeof pluPackets, number][]) {
    expect([written(protocol, { price }), written(protocol, { price: price + 0.01 })]).toEqual([expect.any(String), null]);
  }
});
