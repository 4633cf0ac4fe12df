/** A part of a picture, in its dots. */
export interface Region {
  x: number;
  y: number;
  width: number;
  height: number;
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
