/*
 * Runs the update watcher inside a started till. Offers go in through the listener that
 * watchForUpdates sets on the shared DeviceService, and the names of the open layers tell what
 * came of them. The steps build on each other: an offer held back by a sale, a prompt that is
 * declined, a forced update that fails, and the same version offered once more without anything
 * opening.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import type { UpdateInfo } from '../../services/device/device-answers';
import { DeviceService } from '../../services/device/device-service';
import { Interruption } from '../../services/shell/interruption';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { watchForUpdates } from './offer-update';

test('an update opens once, when the till is free; declined, it is offered again', async () => {
  await startTill();
  vi.spyOn(platform.device, 'installable').mockResolvedValue(['.apk']);
  onTestFinished(watchForUpdates(() => undefined));
  const offer = (forceUpdate: boolean) => shared(DeviceService).updateListener!({ latestVersion: '2.0', downloadUrl: 'https://127.0.0.1:9/till.apk', forceUpdate } as UpdateInfo);
  const shown = () => navigator().layers.map(({ name }) => name);

  await shared(Interruption).during('selling', async () => {
    offer(false);
    // No layer is expected, so there is no change to poll for; the short wait gives an unwanted
    // prompt time to appear.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shown()).toEqual([]);
  });
  expect(shown()).toEqual(['UpdatePrompt']);
  offer(true);
  navigator().top!.close(false);
  await expect.poll(shown).toEqual([]);

  offer(true);
  await expect.poll(shown).toEqual(['UpdateProgressDialog']);
  await expect.poll(() => platform.preferences.getString('failed_update')).toBe('2.0');
  navigator().top!.close();
  offer(true);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(shown()).toEqual([]);
});
