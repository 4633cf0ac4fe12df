import type { LabelTemplateModel } from '../../models/label-template-model';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { drawLabel } from './draw-label';
import type { LabelFields } from './label-data';
import { toDots, turnOf } from './label-marks';
import { languageOf, pictureJob } from './printer-languages';
import { writtenJob } from './written-labels';

/** The bytes of a label that looks as it was drawn, on whatever printer. */
export async function drawnLabel(printer: PrinterConfigModel, layout: LabelTemplateModel, fields: LabelFields, rotation = 0): Promise<Uint8Array> {
  const language = languageOf(printer);
  const turn = turnOf(rotation);
  const isLying = turn % 180 !== 0;
  // These printers turn a label over by themselves.
  const isUpsideDown = turn === 180 && language === 'tspl';
  const forwards = isUpsideDown ? -1 : 1;
  const offset = { right: forwards * toDots(printer.offsetRight), down: forwards * toDots(printer.offsetDown), grows: language === 'escpos' };
  const dots = await drawLabel(layout, fields, { turn: isUpsideDown ? 0 : turn, ...offset });
  return pictureJob(language, { dots, width: isLying ? layout.height : layout.width, height: isLying ? layout.width : layout.height, gap: layout.gap, isUpsideDown });
}

/** The bytes of a label in the printer's own fonts; drawn where they lack something, or it must be moved or turned. */
export async function writtenLabel(printer: PrinterConfigModel, layout: LabelTemplateModel, fields: LabelFields, rotation = 0): Promise<Uint8Array> {
  const language = languageOf(printer);
  const isUpsideDown = turnOf(rotation) === 180 && language === 'tspl';
  const liesAsWritten = !printer.offsetRight && !printer.offsetDown && (isUpsideDown || turnOf(rotation) === 0);
  return (liesAsWritten && writtenJob(language, layout, fields, isUpsideDown)) || drawnLabel(printer, layout, fields, rotation);
}
