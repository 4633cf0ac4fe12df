import type { LabelElement, LabelTemplateModel } from '../../models/label-template-model';
import type { LabelFields } from './label-data';

/** Millimetres: sides of the code, its distance from the label's edges, and the line of its digits below it. */
const [smallest, largest, margin] = [12, 18, 1];
const digits = { distance: 0.5, height: 3 };

/** Never beyond the left or upper edge, however small the label. */
const within = (value: number, least: number, most: number): number => Math.max(0, Math.min(Math.max(value, least), most));

/**
 * A label with a number of its own bears it as a QR code, in the place of the template's first one, else of its first bar
 * code. It lies over everything else, and wholly on the label: it is what the till reads.
 */
export function withTrace(layout: LabelTemplateModel, { traceNo }: LabelFields): LabelTemplateModel {
  if (!traceNo) return layout;
  const { width, height, elements } = layout;
  const replaced = elements.find(({ type }) => type === 'qrcode') ?? elements.find(({ type }) => type === 'barcode');
  if (!replaced) return layout;
  const isBarcode = replaced.type === 'barcode';
  const wanted = isBarcode ? Math.max(smallest, Math.min(replaced.width, largest, height - replaced.y - digits.height - margin)) : replaced.width;
  const side = Math.min(wanted, width, height);
  const free = isBarcode ? margin : 0;
  const code: LabelElement = {
    type: 'qrcode',
    x: within(replaced.x + (replaced.width - side) / 2, free, width - side - free),
    y: within(replaced.y, 0, height - side - free),
    width: side,
    height: side,
    rotation: replaced.rotation,
    text: traceNo,
    isOnWhite: true,
  };
  return { ...layout, elements: [...elements.filter((element) => element !== replaced), code, ...(isBarcode ? digitsBelow(code, layout) : [])] };
}

/** Where the label has room for them. */
function digitsBelow({ y, height, text }: LabelElement, label: LabelTemplateModel): LabelElement[] {
  const top = y + height + digits.distance;
  return top + digits.height <= label.height ? [{ type: 'text', x: margin, y: top, width: label.width - 2 * margin, height: digits.height, rotation: 0, text, fontSize: 6 }] : [];
}
