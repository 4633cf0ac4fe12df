/*
 * Checks settings across a simulated restart: what was stored must come back, and unusable values
 * must give way. Ports are tried both on the till's ordinary test system and on one that calls
 * itself Windows. The last test covers the two jin switches, which exclude each other.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { clearShared, shared } from '../../utils/registry';
import { SettingsService } from './settings-service';
import { saveSettings } from './stored-settings';

/**
 * Drops the shared services but not the preferences, so the new service knows only what was
 * stored.
 */
async function restart(): Promise<SettingsService> {
  clearShared();
  await shared(SettingsService).initialize();
  return shared(SettingsService);
}

test('settings outlive a restart, and what cannot be right gives way to what is usual', async () => {
  await startTill();
  const { preferences } = platform;
  // With its capital letter this is none of the known modes, so the till is expected to fall back
  // to `touch`.
  await preferences.setString('operation_mode', 'Keyboard');
  // Lower case on purpose: a port counts as one of Windows however it is written.
  await preferences.setString('comm_scale_port', 'com2');
  await preferences.setString('led_display_port', 'COM3');
  await preferences.setString('ai_comm_port', '/dev/ttyUSB0');
  const settings = await restart();
  expect(settings).toMatchObject({ operationMode: 'touch', commScalePort: '/dev/ttyS9', ledDisplayPort: '/dev/ttyS3', aiCommPort: '/dev/ttyUSB0', cartFontSize: 22 });
  // The replacement must be stored as well, not just shown by the getters.
  expect(['comm_scale_port', 'led_display_port'].map((key) => preferences.getString(key))).toEqual(['/dev/ttyS9', '/dev/ttyS3']);

  await settings.enableKeyboardMode();
  await saveSettings({ cart_font_size: 18 });
  await settings.saveAiScaleSettings({ roundingMode: 'jiao', tailMode: 'actual', allowTempPrice: false, allowPermanentPrice: true, allowModifyTotal: false });
  expect(await restart()).toMatchObject({ operationMode: 'keyboard', cartFontSize: 18, aiScaleRoundingMode: 'jiao', aiScaleTailMode: 'actual', aiScaleAllowTempPrice: false, aiScaleAllowModifyTotal: false });
});

test('on Windows, the scale and the pole display keep their ports', async () => {
  const { machine } = await startTill();
  // Only the name of the system is changed; the rest stays as the test machine gives it.
  const information = { ...(await machine.device.information()), system: 'Windows_NT' };
  vi.spyOn(machine.device, 'information').mockResolvedValue(information);
  await saveSettings({ ai_comm_port: 'COM3', led_display_port: 'COM4' });
  const { aiCommPort, ledDisplayPort } = await restart();
  expect([aiCommPort, ledDisplayPort]).toEqual(['COM3', 'COM4']);
});

test('the till and the pre-pack scale never both work in jin', async () => {
  await startTill();
  const settings = await restart();
  const stored = () => ['unit_jin_display_enabled', 'ai_scale_unit_jin'].map((key) => platform.preferences.getBool(key));
  await settings.saveBool('unit_jin_display_enabled', true);
  await settings.saveBool('ai_scale_unit_jin', true);
  expect([settings.unitJinDisplayEnabled, settings.aiScaleUnitJin, ...stored()]).toEqual([false, true, false, true]);
  // Switching one off must not bring the other back: both end up false.
  await settings.saveBool('ai_scale_unit_jin', false);
  expect([settings.unitJinDisplayEnabled, settings.aiScaleUnitJin, ...stored()]).toEqual([false, false, false, false]);
});
