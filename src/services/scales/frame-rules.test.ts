/*
 * Feeds raw frames to FrameReader and checks the weights that come out, so that cutting, the
 * protocols' rules and the check of lengths are tested together. The table takes a new reader for
 * each frame, since a reader remembers lengths; the other tests keep one reader because they are
 * about what it remembers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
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
  ['自动', '\x02-01234 \x03', [-12.34]],
  ['自动', '\x02 01234 \x03', [12.34]],
  ['自动', '\x02-012345\x03', [-12.34]],
  ['自动', '\x02 001500\x03', [1.5]],
  ['自动', '\x02001250 \r', [1.25]],
  ['自动', '\x02001250 \x03', [1.25]],
  ['自动', '\x02212500 \x03', [212.5]],
  ['亮腾', 'ST,GS,+001.250kg\r\n', [1.25]],
  ['亮腾', 'ST,GS,+1.250kg   \r\n', []],
  ['托利多', `\x02${'1'.repeat(30)}`, []],
])('%s reads %j', (protocol, frame, weights) => {
  expect(new FrameReader(protocol).read(bytes(frame))).toEqual(weights);
});

test('frames arrive in pieces, and several at once', () => {
  const reader = new FrameReader('托利多');
  expect(reader.read(bytes('\x0200125'))).toEqual([]);
  // The trailing STX and 0 stay waiting for the next bytes.
  expect(reader.read(bytes('0 \r\x02002000 \r\x020'))).toEqual([1.25, 2]);
});

test('a frame that has lost a byte counts for nothing; two kinds in turn, and another kind, do', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const reader = new FrameReader('顶尖');
  const read = (...frames: string[]): number[] => frames.flatMap((frame) => reader.read(bytes(frame)));
  const [whole, withoutPoint, withoutDigit, short] = ['\x02S  1.250kg \x03', '\x02S  1250kg \x03', '\x02S  .250kg \x03', '\x02 001500\x03'] as const;
  // A whole frame has 13 bytes; without its point it has 12 and would read as 1250 kg, so its
  // length rules it out.
  expect(read(whole, withoutPoint, whole)).toEqual([1.25, 1.25]);
  // A length seen within 1000 ms counts as a second kind, so the 12 bytes from before must grow
  // old first.
  vi.advanceTimersByTime(2000);
  expect(read(whole, withoutDigit, whole)).toEqual([1.25, 1.25]);
  // The first short frame is refused for its new length; the later ones count because 9 bytes came
  // a moment ago.
  expect(read(short, whole, short, short)).toEqual([1.25, 1.5, 1.5]);
});
