import { clamp } from '../../utils/clamp';

/** A part of a picture, in its dots. */
export interface Region {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A picture as red, green, blue and opacity of each dot. */
export type Dots = Pick<ImageData, 'data' | 'width' | 'height'>;

/** How much of the pan some goods take, and how long they are for their width. */
export interface Shape {
  areaRatio: number;
  aspect: number;
}

/** Of the region that was set around the pan, what a picture of this size has; all of it where the region leads outside. */
export function panOf({ width, height }: { width: number; height: number }, region: Region | null): Region {
  const isInside = region && region.width > 0 && region.height > 0 && region.x >= 0 && region.y >= 0 && region.x + region.width <= width && region.y + region.height <= height;
  return isInside ? region : { x: 0, y: 0, width, height };
}

/** The square in the middle: what a model looks at. */
export function middleOf({ x, y, width, height }: Region): Region {
  const side = Math.min(width, height);
  return { x: x + (width - side) / 2, y: y + (height - side) / 2, width: side, height: side };
}

export interface Grid {
  rows: number;
  cols: number;
  /** By how much of itself each part reaches into its neighbours. */
  overlap: number;
}

/** Parts of a region, row by row; none where they would be too small to show anything. */
export function tilesOf({ x: left, y: top, width, height }: Region, { rows, cols, overlap }: Grid): Region[] {
  const [wide, high] = [Math.floor(width / cols), Math.floor(height / rows)];
  if (!(wide >= leastCut && high >= leastCut)) return [];
  const [overX, overY] = [Math.round(wide * overlap), Math.round(high * overlap)];
  return Array.from({ length: rows * cols }, (_, tile) => {
    const [column, row] = [tile % cols, Math.floor(tile / cols)];
    const [x, y] = [Math.max(0, column * wide - overX), Math.max(0, row * high - overY)];
    return { x: left + x, y: top + y, width: Math.min(width, (column + 1) * wide + overX) - x, height: Math.min(height, (row + 1) * high + overY) - y };
  });
}

/** Below it on either side a picture is too small to find anything in. */
const leastSide = 40;
/** Of 255: how far the grey of a dot lies from that of the empty pan; how colourful it is where none is known. Pans are grey. */
const leastDifference = 28;
const leastColour = 40;
const leastArea = 800;
/** Dots from the border within which something touches it. What is long and touches two of them is the rim of the pan. */
const border = 3;
const longestAtBorder = 3.5;
/** Dots around the goods that are shown with them. */
const margin = 12;
const leastCut = 20;

const greyOf = (data: Uint8ClampedArray, place: number): number => 0.299 * data[place]! + 0.587 * data[place + 1]! + 0.114 * data[place + 2]!;

function isForeground({ data }: Dots, place: number, emptyPan: Dots | null): boolean {
  if (emptyPan) return Math.abs(greyOf(data, place) - greyOf(emptyPan.data, place)) > leastDifference;
  const most = Math.max(data[place]!, data[place + 1]!, data[place + 2]!);
  return most > 0 && (255 * (most - Math.min(data[place]!, data[place + 1]!, data[place + 2]!))) / most > leastColour;
}

/** Where the goods lie on the pan, with a little around them, and their shape; null where none stand out. An empty pan of another size tells nothing. */
export function findGoods(pan: Dots, emptyPan: Dots | null = null): { cut: Region; shape: Shape } | null {
  const { width, height } = pan;
  if (width < leastSide || height < leastSide) return null;
  const comparable = emptyPan?.width === width && emptyPan.height === height ? emptyPan : null;
  const mask = new Uint8Array(width * height).map((_, dot) => Number(isForeground(pan, 4 * dot, comparable)));
  const [largest] = boxesOf(clean(mask, width), width)
    .filter((box) => box.width * box.height >= leastArea && !isRim(box, pan))
    .toSorted((one, other) => other.width * other.height - one.width * one.height);
  if (!largest) return null;
  const [x, y] = [Math.max(0, largest.x - margin), Math.max(0, largest.y - margin)];
  if (width - x < leastCut || height - y < leastCut) return null;
  const cut = { x, y, width: clamp(largest.width + 2 * margin, leastCut, width - x), height: clamp(largest.height + 2 * margin, leastCut, height - y) };
  return { cut, shape: { areaRatio: (largest.width * largest.height) / (width * height), aspect: aspectOf(largest) } };
}

const aspectOf = ({ width, height }: Region): number => Math.max(width, height) / Math.min(width, height);

function isRim(box: Region, { width, height }: Dots): boolean {
  const touched = [box.x <= border, box.x + box.width >= width - border, box.y <= border, box.y + box.height >= height - border];
  return touched.filter(Boolean).length >= 2 && aspectOf(box) > longestAtBorder;
}

/** Without specks, and without gaps in what belongs together. */
function clean(mask: Uint8Array, width: number): Uint8Array {
  const opened = grow(shrink(mask, width, 2), width, 2);
  return shrink(grow(opened, width, 4), width, 4);
}

const inverse = (mask: Uint8Array): Uint8Array => mask.map((dot) => 1 - dot);
const shrink = (mask: Uint8Array, width: number, radius: number): Uint8Array => inverse(grow(inverse(mask), width, radius));

/** Each dot becomes a disc. */
function grow(mask: Uint8Array, width: number, radius: number): Uint8Array {
  const height = mask.length / width;
  const grown = new Uint8Array(mask.length);
  // How many dots stand before each place of a row tells at once whether any stands between two places.
  const before = new Uint32Array(width + 1);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) before[x + 1] = before[x]! + mask[y * width + x]!;
    if (!before[width]) continue;
    for (let row = Math.max(0, y - radius); row <= Math.min(height - 1, y + radius); row++) {
      const reach = Math.round(Math.sqrt(radius * radius - (row - y) ** 2));
      for (let x = 0; x < width; x++) if (before[Math.min(width, x + reach + 1)]! > before[Math.max(0, x - reach)]!) grown[row * width + x] = 1;
    }
  }
  return grown;
}

/** Around each group of dots that touch one another. Uses the mask up. */
function boxesOf(mask: Uint8Array, width: number): Region[] {
  const boxes: Region[] = [];
  for (let start = mask.indexOf(1); start >= 0; start = mask.indexOf(1, start)) {
    let [left, top, right, bottom] = [width, Infinity, 0, 0];
    mask[start] = 0;
    for (const open = [start]; open.length; ) {
      const dot = open.pop()!;
      const [x, y] = [dot % width, Math.floor(dot / width)];
      [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)];
      for (let nearX = Math.max(0, x - 1); nearX <= Math.min(width - 1, x + 1); nearX++) {
        for (const near of [dot - width - x + nearX, dot - x + nearX, dot + width - x + nearX]) {
          if (mask[near] !== 1) continue;
          mask[near] = 0;
          open.push(near);
        }
      }
    }
    boxes.push({ x: left, y: top, width: right - left + 1, height: bottom - top + 1 });
  }
  return boxes;
}
