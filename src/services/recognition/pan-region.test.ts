/*
 * Draws boxes of one colour on a flat grey pan and checks which of them is found and how it is cut
 * out, then how a region is split into tiles. Expected cuts are the box plus 12 dots on each side,
 * as far as the picture reaches.
 */
import { expect, test } from 'vitest';
import { type Dots, findGoods, type Region, tilesOf } from './pan-region';

type Box = [x: number, y: number, width: number, height: number];
/**
 * Equal red, green and blue mean no colour, so these dots are background while no empty pan is
 * known.
 */
const grey = [190, 190, 190, 255];
const red = [200, 30, 20, 255];

function pan(width: number, height: number, goods: Box[], colour = red): Dots {
  const data = new Uint8ClampedArray(Array.from({ length: width * height }, () => grey).flat());
  for (const [left, top, wide, high] of goods) for (let y = top; y < top + high; y++) for (let x = left; x < left + wide; x++) data.set(colour, 4 * (y * width + x));
  return { data, width, height };
}

// A box of 20 by 39 has 780 dots and misses the least area of 800. The rim touches three borders
// and is 8 times as long as wide; the long goods touch only one.
test.each<[string, Dots, Region | null]>([
  ['the largest, with a little around it', pan(200, 160, [[20, 20, 30, 30], [80, 60, 60, 40]]), { x: 68, y: 48, width: 84, height: 64 }],
  ['nothing on an empty pan', pan(200, 160, []), null],
  ['no speck', pan(200, 160, [[80, 60, 20, 39]]), null],
  ['what is just large enough', pan(200, 160, [[80, 60, 20, 40]]), { x: 68, y: 48, width: 44, height: 64 }],
  ['not the rim of the pan', pan(200, 160, [[0, 0, 20, 160]]), null],
  ['long goods at one side', pan(200, 160, [[0, 20, 20, 100]]), { x: 0, y: 8, width: 44, height: 124 }],
  ['nothing in a picture that is too small', pan(39, 160, [[5, 5, 30, 100]]), null],
])('finds %s', (_, dots, cut) => expect(findGoods(dots)?.cut ?? null).toEqual(cut));

test('grey goods stand out from an empty pan that is known, as long as it is the same part of the picture', () => {
  const potatoes = pan(200, 160, [[50, 40, 60, 40]], [90, 90, 90, 255]);
  expect(findGoods(potatoes)).toBeNull();
  // The greys differ by 100, well over 28, and 2400 of 32000 dots give 0.075.
  expect(findGoods(potatoes, pan(200, 160, []))?.shape).toEqual({ areaRatio: 0.075, aspect: 1.5 });
  expect(findGoods(potatoes, pan(100, 160, []))).toBeNull();
});

test('a tray is looked at in parts that overlap', () => {
  const all = { x: 0, y: 0, width: 640, height: 480 };
  const tiles = tilesOf(all, { rows: 2, cols: 2, overlap: 0.1 });
  // Each part is 320 by 240 and reaches 32 and 24 dots into its neighbours, but not past the outer
  // edge.
  expect([tiles.length, tiles[0], tiles[3]]).toEqual([4, { x: 0, y: 0, width: 352, height: 264 }, { x: 288, y: 216, width: 352, height: 264 }]);
  // Two columns of 15 dots are below the least of 20.
  expect(tilesOf({ ...all, width: 30 }, { rows: 1, cols: 2, overlap: 0 })).toEqual([]);
});
