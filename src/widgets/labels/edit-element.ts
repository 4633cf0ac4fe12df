import type { LabelElementType } from '../../models/label-template-model';
import { LabelElementConfig, type SavedLabelTemplate } from '../../models/saved-label-template';
import { captionOf, fieldLabel } from './print-fields';

/** Which corner is pulled: top or bottom, left or right. */
export type Corner = 'tl' | 'tr' | 'bl' | 'br';

/** In millimetres. */
export interface Travel {
  x: number;
  y: number;
}

type Box = Pick<LabelElementConfig, 'x' | 'y' | 'width' | 'height'>;

/** What a finger can still pull, and what the size keys stop at, in millimetres. */
const leastPulled = 5;
const leastSize = 0.5;

/** New elements by their kind. A code shows the barcode of the goods until it is given another field. */
const starts: Readonly<Record<LabelElementType, Box & Partial<LabelElementConfig>>> = {
  text: { x: 5, y: 5, width: 20, height: 10, fontSize: 12 },
  barcode: { x: 5, y: 5, width: 34, height: 8, fieldName: 'barcode', showText: true },
  qrcode: { x: 8, y: 20, width: 10, height: 10, fieldName: 'barcode' },
  image: { x: 5, y: 5, width: 20, height: 10 },
  line: { x: 5, y: 5, width: 30, height: 1 },
  rectangle: { x: 5, y: 5, width: 20, height: 10 },
};

export const newElement = (type: LabelElementType, id: string): LabelElementConfig => LabelElementConfig.create({ showText: false, ...starts[type], id, type });

/** What shows a field of the goods, with a caption where the label has room for it. */
export function newField(name: string, id: string, template: SavedLabelTemplate): LabelElementConfig {
  const element = newElement(name === 'barcode' ? 'barcode' : 'text', id);
  return { ...element, fieldName: name, label: fieldLabel(name), prefix: captionOf(name, template), height: element.type === 'text' ? 6 : element.height };
}

/** A bar code takes more width than a QR code that says the same. */
export const asBarcode = (element: LabelElementConfig): LabelElementConfig => ({ ...element, type: 'barcode', barcodeType: 'EAN13', width: 34, height: 8 });
export const asQrCode = (element: LabelElementConfig): LabelElementConfig => ({ ...element, type: 'qrcode', width: 10, height: 10 });

/** Where an element lies that was taken hold of and moved: on the label, as far as it fits there. */
export const moved = ({ x, y, width, height }: Box, travel: Travel, label: Pick<SavedLabelTemplate, 'width' | 'height'>): Pick<Box, 'x' | 'y'> => ({
  x: Math.min(Math.max(0, x + travel.x), label.width - width),
  y: Math.min(Math.max(0, y + travel.y), label.height - height),
});

/** The same distance, along the sides of an element that is turned. */
export function alongSides({ x, y }: Travel, rotation: number): Travel {
  const angle = (-rotation * Math.PI) / 180;
  return { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) };
}

/** An element that was pulled at a corner. */
export function pulled({ x, y, width, height }: Box, corner: Corner, travel: Travel): Box {
  const [isTop, isLeft] = [corner[0] === 't', corner[1] === 'l'];
  return {
    x: isLeft ? x + travel.x : x,
    y: isTop ? y + travel.y : y,
    width: Math.max(leastPulled, isLeft ? width - travel.x : width + travel.x),
    height: Math.max(leastPulled, isTop ? height - travel.y : height + travel.y),
  };
}

/** Steps of a tenth add up to what is shown. */
export const stepped = (value: number, step: number): number => Math.round((value + step) * 100) / 100;
export const resized = (value: number, step: number): number => Math.max(leastSize, stepped(value, step));
