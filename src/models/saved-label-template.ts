import { localTimeText } from '../utils/local-time';
import type { LabelTemplatePreset } from './label-template-preset';
import { type LabelElementType, labelElementTypes } from './label-template-model';
import { exactFlag, exactInteger, exactNumber, exactText, exactTime, required } from './read-exactly';
import type { JsonRecord } from './read-json';

/** One element of a stored template. Lengths are millimetres from the label's top left corner. */
export interface LabelElementConfig {
  /** Unique within its template only. */
  readonly id: string;
  readonly type: LabelElementType;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** Clockwise, in degrees. */
  readonly rotation: number;
  /** What it shows of the goods, such as "price". */
  readonly fieldName: string | null;
  /** Its name in the editor. */
  readonly label: string | null;
  /** Its text where it shows no field. */
  readonly staticText: string | null;
  /** In points. */
  readonly fontSize: number | null;
  readonly bold: boolean;
  readonly prefix: string | null;
  readonly suffix: string | null;
  /** Whether the digits stand under a bar code. */
  readonly showText: boolean;
  readonly barcodeType: string;
  /** The editor does not move it. */
  readonly isLocked: boolean;
  readonly decimalPlaces: number | null;
  readonly imagePath: string | null;
}

/** A label template as the shop keeps and edits it. */
export interface SavedLabelTemplate {
  readonly id: string;
  readonly name: string;
  /** What it was made from; its kind follows from it. */
  readonly presetId: string;
  /** In millimetres. */
  readonly width: number;
  readonly height: number;
  /** Lies behind the elements in the editor, and never prints. */
  readonly backgroundImage: string | null;
  readonly elements: readonly LabelElementConfig[];
  /** Whether its kind of label is printed with it. */
  readonly isDefault: boolean;
  /** How the whole label is turned on the roll, in degrees. */
  readonly rotation: number;
  readonly createdAt: Date;
  readonly updatedAt: Date;
}

const readElement = (json: JsonRecord): LabelElementConfig => ({
  id: required(exactText(json, 'id'), 'id'),
  type: labelElementTypes.find((type) => json.type === `LabelElementType.${type}`) ?? 'text',
  x: required(exactNumber(json, 'x'), 'x'),
  y: required(exactNumber(json, 'y'), 'y'),
  width: exactNumber(json, 'width') ?? 20,
  height: exactNumber(json, 'height') ?? 10,
  rotation: exactInteger(json, 'rotation') ?? 0,
  fieldName: exactText(json, 'fieldName'),
  label: exactText(json, 'label'),
  staticText: exactText(json, 'staticText'),
  fontSize: exactInteger(json, 'fontSize'),
  bold: exactFlag(json, 'bold') ?? false,
  prefix: exactText(json, 'prefix'),
  suffix: exactText(json, 'suffix'),
  showText: exactFlag(json, 'showText') ?? true,
  barcodeType: exactText(json, 'barcodeType') ?? 'EAN13',
  isLocked: exactFlag(json, 'isLocked') ?? false,
  decimalPlaces: exactInteger(json, 'decimalPlaces'),
  imagePath: exactText(json, 'imagePath'),
});

export const LabelElementConfig = {
  /** What is not given is as it is for most elements. */
  create: (values: Partial<LabelElementConfig> & Pick<LabelElementConfig, 'id' | 'type' | 'x' | 'y' | 'width' | 'height'>): LabelElementConfig => ({ ...readElement({ id: '', x: 0, y: 0 }), ...values }),

  /** Throws where the element is damaged. */
  fromJson: readElement,

  toJson: (element: LabelElementConfig): Record<string, unknown> => ({ ...element, type: `LabelElementType.${element.type}` }),
};

export const SavedLabelTemplate = {
  fromPreset: (preset: LabelTemplatePreset, customName?: string): SavedLabelTemplate => ({
    id: `${preset.id}_${Date.now()}`,
    name: customName ?? preset.name,
    presetId: preset.id,
    width: preset.width,
    height: preset.height,
    backgroundImage: preset.backgroundImage,
    elements: preset.elements,
    isDefault: false,
    rotation: 0,
    createdAt: new Date(),
    updatedAt: new Date(),
  }),

  /** Throws where the template, or one of its elements, is damaged. */
  fromJson: (json: JsonRecord): SavedLabelTemplate => ({
    id: required(exactText(json, 'id'), 'id'),
    name: required(exactText(json, 'name'), 'name'),
    presetId: required(exactText(json, 'presetId'), 'presetId'),
    width: required(exactNumber(json, 'width'), 'width'),
    height: required(exactNumber(json, 'height'), 'height'),
    backgroundImage: exactText(json, 'backgroundImage'),
    elements: elementsOf(json.elements),
    isDefault: exactFlag(json, 'isDefault') ?? false,
    rotation: exactInteger(json, 'rotation') ?? 0,
    createdAt: exactTime(json, 'createdAt'),
    updatedAt: exactTime(json, 'updatedAt'),
  }),

  toJson: (template: SavedLabelTemplate): Record<string, unknown> => ({
    ...template,
    elements: template.elements.map(LabelElementConfig.toJson),
    createdAt: localTimeText(template.createdAt),
    updatedAt: localTimeText(template.updatedAt),
  }),
};

function elementsOf(value: unknown): LabelElementConfig[] {
  if (value === null || value === undefined) return [];
  if (!Array.isArray(value)) throw new TypeError('elements: no list');
  return (value as JsonRecord[]).map(readElement);
}
