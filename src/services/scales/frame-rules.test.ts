import { expect, test } from 'vitest';
import { FrameReader } from './frame-reader';

const bytes = (text: string): Uint8Array => Uint8Array.from(text, (character) => character.charCodeAt(0));

test.each([
  ['托利多', '\x02001250 \r', [1.25]],
  ['托利多', '\n\x02001250\r', []],
  ['托利多动态秤', '\n\x02001250\r', [1.25]],
  ['大华', '\x02S001000  \r', [1]],
  ['大华', '\x02U001000  \r', []],
  ['耐克斯', '\x02U001000  \r', [1]],
  ['寺岗', '\x02-01234 \x03', [-12.34]],
  ['顶尖', '\x02"001500\x03', [-1.5]],
  ['顶尖', '\x02 001500\x03', [1.5]],
  ['顶尖', '\x02S  1.250kg \x03', [1.25]],
  ['自动', '\x02S  1.250kg \x03', [1.25]],
  ['亮腾', 'ST,GS,+001.250kg\r\n', [1.25]],
  ['亮腾', 'ST,GS,+1.250kg   \r\n', []],
  ['托利多', `\x02${'1'.repeat(30)}`, []],
])('%s reads %j', (protocol, frame, weights) => {
  expect(new FrameReader(protocol).read(bytes(frame))).toEqual(weights);
});

test('frames arrive in pieces, and several at once', () => {
  const reader = new FrameReader('托利多');
  expect(reader.read(bytes('\x0200125'))).toEqual([]);
  expect(reader.read(bytes('0 \r\x02002000 \r\x020'))).toEqual([1.25, 2]);
});
