import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import type { UpdateInfo } from '../../services/device/device-answers';
import { RunningPayments } from '../../services/payments/running-payments';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/navigator';
import { offerUpdate } from './offer-update';

test('an update is offered once at a time, and never while a customer pays', async () => {
  await startTill();
  const offer = (forceUpdate: boolean) => void offerUpdate({ latestVersion: '2.0', downloadUrl: '', forceUpdate } as UpdateInfo, () => undefined);
  const shown = () => navigator().layers.map(({ name }) => name);

  await shared(RunningPayments).during(async () => offer(true));
  expect(shown()).toEqual([]);

  offer(false);
  offer(true);
  expect(shown()).toEqual(['UpdatePrompt']);

  navigator().top!.close(true);
  await expect.poll(shown).toEqual(['UpdateProgressDialog']);
  navigator().top!.close();
  await expect.poll(() => (offer(true), shown())).toEqual(['UpdateProgressDialog']);
});
