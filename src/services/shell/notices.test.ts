/*
 * Follows notices through changes of merchant, and through being put away and told again. The
 * tests look only at `current`, which leaves out what was told to another merchant.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { Notices, tell } from './notices';

test('what one merchant was told waits for them while another works here', async () => {
  await startTill();
  const told = (): string[] => shared(Notices).current.map(({ message }) => message);
  tell('before anybody came', { topic: 'start' });
  await database().switchToMerchant(1);
  const takeBack = tell('a delivery to check', { topic: 'change', action: { text: 'check', run: () => undefined } });
  await database().switchToMerchant(2);
  expect(told()).toEqual(['before anybody came']);
  tell('another delivery', { topic: 'change' });
  // Takes back only what the present merchant can see: the second one's delivery goes, while the
  // first one's, on the same topic, is there again after the switch.
  shared(Notices).takeBack('change');
  await database().switchToMerchant(1);
  expect(told()).toEqual(['before anybody came', 'a delivery to check']);
  takeBack();
  expect(told()).toEqual(['before anybody came']);
});

test('what is told again and again can be put away until something changes', () => {
  const notices = shared(Notices);
  const retry = (): unknown => tell('old prices', { topic: 'scales', isRepeated: true, action: { text: 'retry', run: () => undefined } });
  retry();
  // Removes the notice and silences its topic, so the next `retry` adds nothing; `takeBack` lifts
  // the silence even though no notice is left to remove.
  notices.putAway(notices.current[0]!);
  retry();
  expect(notices.current).toEqual([]);
  notices.takeBack('scales');
  retry();
  expect(notices.current).toMatchObject([{ message: 'old prices' }]);
});
