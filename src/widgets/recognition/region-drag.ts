import type { Region } from '../../services/recognition/pan-region';
import { clamp } from '../../utils/clamp';

interface Point {
  x: number;
  y: number;
}

/** What is dragged: -1 is the left or upper side, 1 the right or lower one, 0 neither; with 0 and 0 the whole region moves. */
export interface Grip {
  across: -1 | 0 | 1;
  down: -1 | 0 | 1;
}

/** The area on which a region is drawn, in units of its own: a picture of any shape fills it. */
export const area = { width: 600, height: 338 };
const least = 20;

/** How far beside a corner or a side a finger still has it. */
export const reach = { corner: 40, side: 28, region: 44 };

const sides = [-1, 1] as const;

/** What a finger takes hold of; null where it has nothing. */
export function gripAt({ x, y, width, height }: Region, point: Point): Grip | null {
  const isNear = (side: -1 | 1, start: number, length: number, at: number, within: number): boolean => Math.abs(at - (side < 0 ? start : start + length)) < within;
  const isAlong = (start: number, length: number, at: number): boolean => at > start + reach.corner && at < start + length - reach.corner;
  for (const down of sides) for (const across of sides) if (isNear(across, x, width, point.x, reach.corner) && isNear(down, y, height, point.y, reach.corner)) return { across, down };
  for (const down of sides) if (isNear(down, y, height, point.y, reach.side) && isAlong(x, width, point.x)) return { across: 0, down };
  for (const across of sides) if (isNear(across, x, width, point.x, reach.side) && isAlong(y, height, point.y)) return { across, down: 0 };
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height ? { across: 0, down: 0 } : null;
}

/** The region as it was when it was taken, after a finger has gone so far. */
export function dragRegion({ x, y, width, height }: Region, { across, down }: Grip, { x: right, y: below }: Point): Region {
  const isMoved = !across && !down;
  const [newX, newWidth] = drag(x, width, area.width, across, right, isMoved);
  const [newY, newHeight] = drag(y, height, area.height, down, below, isMoved);
  return { x: newX, y: newY, width: newWidth, height: newHeight };
}

/** In one direction: where it starts, and how long it is. */
function drag(start: number, length: number, most: number, side: -1 | 0 | 1, by: number, isMoved: boolean): [number, number] {
  if (isMoved) return [clamp(start + by, 0, most - length), length];
  if (side === 0) return [start, length];
  if (side > 0) return [start, clamp(length + by, least, most - start)];
  const moved = clamp(start + by, 0, start + length - least);
  return [moved, length - (moved - start)];
}

/** Has a region end where the area does, and makes it large enough to be taken hold of. */
function settle({ x, y, width, height }: Region): Region {
  const [left, top] = [clamp(x, 0, area.width - least), clamp(y, 0, area.height - least)];
  return { x: left, y: top, width: clamp(width, least, area.width - left), height: clamp(height, least, area.height - top) };
}

export interface Size {
  width: number;
  height: number;
}

const scaled = ({ x, y, width, height }: Region, across: number, down: number): Region => ({ x: x * across, y: y * down, width: width * across, height: height * down });

/** From the dots of a camera to the area; one of no width is all that the camera sees. */
export const toArea = (region: Region, camera: Size): Region => (region.width > 0 && region.height > 0 ? settle(scaled(region, area.width / camera.width, area.height / camera.height)) : { x: 0, y: 0, ...area });

/** And back, in whole dots. */
export function toDots(region: Region, camera: Size): Region {
  const { x, y, width, height } = scaled(region, camera.width / area.width, camera.height / area.height);
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}
