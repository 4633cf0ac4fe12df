/*
 * Checks the printer jobs from both ends: a demo printer reads pictures back from each language,
 * and exact text pins down the header, rounding and row length. The last table covers how a
 * language is chosen.
 */
import { expect, test } from 'vitest';
import { readLabel } from '../../../demo/devices/label-printer';
import { feedJob, languageOf, pictureJob } from './printer-languages';

/** 17 dots wide: the last seven bits of a row are none. */
const dots = { width: 17, height: 3, bytes: Uint8Array.of(0x80, 0x0a, 0x80, 0x5e, 0xff, 0x00, 0x0d, 0x22, 0x80) };
const picture = { dots, width: 2.1, height: 0.6, gap: 2, isUpsideDown: false };

test.each(['tspl', 'zpl', 'cpcl', 'epl', 'escpos'] as const)('a picture in %s is printed dot by dot', (language) => {
  // Rows travel as whole bytes, so 17 dots come back as 3 × 8 = 24.
  expect(readLabel(pictureJob(language, picture))).toMatchObject({ width: 24, height: 3, bytes: dots.bytes });
});

test('a label of 40 × 30 mm is told as printers expect it', () => {
  const blank = { dots: { width: 320, height: 240, bytes: new Uint8Array(9600) }, width: 40.4, height: 30, gap: 2, isUpsideDown: true };
  const job = Buffer.from(pictureJob('tspl', blank));
  expect(job.toString('latin1').replace(/\xff+/, '…')).toBe('SIZE 40 mm,30 mm\nGAP 2 mm,0\nDIRECTION 1\nCLS\nBITMAP 0,0,40,240,0,…\r\nPRINT 1\r\n');
  // Low byte first: 2800 is 40 bytes a row, f000 is 240 rows. The zeros stay zeros here, while
  // TSPL inverts them.
  expect(Buffer.from(pictureJob('escpos', blank)).toString('hex').replace(/(?<=f000)(00){9600}/, '…')).toBe('1b401b33001d7630002800f000…1d0c');
  expect(Buffer.from(feedJob('tspl', 57.5, 40.4)).toString()).toBe('SIZE 58 mm,40 mm\nGAP 2 mm,0\nDIRECTION 0\nCLS\nPRINT 1\n');
});

test.each([
  ['zebra', 'tspl', 'zpl'],
  ['niimbot', null, 'escpos'],
  ['nobody', 'zpl', 'tspl'],
  [null, 'epl', 'epl'],
  [null, 'EPL', 'tspl'],
  [null, null, 'tspl'],
])('a printer of make %s, set to %s, gets %s', (labelBrandId, commandSet, language) => {
  // An unknown make ignores the set language, and 'EPL' fails because case counts.
  expect(languageOf({ labelBrandId, commandSet })).toBe(language);
});
