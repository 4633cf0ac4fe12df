/*
 * Runs TillModeChoice against the preferences of a started till and checks both the current mode
 * and the flags left in storage.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { TillModeChoice } from './operation-mode';

test('a mode that is chosen ends every other one, also those that a selling screen has noted', async () => {
  await startTill();
  const { preferences } = platform;
  const mode = new TillModeChoice();
  const stored = () => ['last_mode_wholesale', 'label_print_mode', 'last_mode_catering', 'last_mode_kds'].filter((key) => preferences.getBool(key));
  expect(mode.current).toBe('touch');
  await mode.choose('keyboard');
  expect([mode.current, preferences.getString('operation_mode'), stored()]).toEqual(['keyboard', 'keyboard', []]);
  await mode.choose('kds');
  // Two flags are now set. The kds flag stands after wholesale in the table, so a fresh
  // TillModeChoice still reads kds.
  await preferences.setBool('last_mode_wholesale', true);
  expect([new TillModeChoice().current, preferences.getString('operation_mode')]).toEqual(['kds', 'touch']);
  // Storing a mode rewrites every flag, which also clears the wholesale one set by hand.
  await mode.choose('label_print');
  expect([mode.current, stored()]).toEqual(['label_print', ['label_print_mode']]);
});
