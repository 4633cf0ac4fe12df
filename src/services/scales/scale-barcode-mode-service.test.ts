/*
 * Checks which mode ScaleBarcodeModeService derives from the stored label scales, and that a saved
 * choice then overrides it.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { BarcodeScaleConfig } from '../../models/label-scale';
import { changeScales } from '../label-scales/stored-scales';
import { ScaleBarcodeModeService } from './scale-barcode-mode-service';

const amounts = BarcodeScaleConfig.create({ prefixCode: '22', barcodeFormat: '13位小计码 FF WWWWW EEEEE C' });
const weights = BarcodeScaleConfig.create({ prefixCode: '21', barcodeFormat: '13位重量码 FF WWWWW NNNNN C' });

// In the third case the scale under 22 is passed over and the weight format behind it decides; in
// the fourth, prefix 23 makes the amount scale the first that counts.
test.each([
  ['amount', []],
  ['amount', [amounts]],
  ['weight', [amounts, weights]],
  ['amount', [{ ...amounts, prefixCode: '23' }, weights]],
] as const)('where nobody has chosen, labels tell an %s by what the scales print', async (mode, scales) => {
  await startTill();
  await changeScales(() => scales);
  const service = new ScaleBarcodeModeService();
  expect(service.mode).toBe(mode);
  await service.save('weight');
  expect(service.mode).toBe('weight');
});
