export const labelElementTypes = ['text', 'barcode', 'qrcode', 'image', 'line', 'rectangle'] as const;
export type LabelElementType = (typeof labelElementTypes)[number];

/** One element of a layout. Lengths are millimetres from the label's top left corner. */
export interface LabelElement {
  readonly type: LabelElementType;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** Clockwise, about the centre of the element: 0, 90, 180 or 270 degrees. */
  readonly rotation: number;
  /** What a text or a code says; a field of the label stands in it as "{{price}}". */
  readonly text?: string;
  /** In points. */
  readonly fontSize?: number | null;
  readonly bold?: boolean;
  /** Whether the digits stand under a bar code. */
  readonly showText?: boolean;
  readonly imagePath?: string | null;
  /** Clears its ground first, whatever lies there. */
  readonly isOnWhite?: boolean;
}

/** A label as it is printed. */
export interface LabelTemplateModel {
  /** In millimetres, as is the gap between two labels on the roll. */
  readonly width: number;
  readonly height: number;
  readonly gap: number;
  /** A later one lies over an earlier one. */
  readonly elements: readonly LabelElement[];
}
