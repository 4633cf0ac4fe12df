import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { StorageService } from '../../services/session/storage-service';
import { Interruption } from '../../services/shell/interruption';
import { closeShift, openShift } from '../../services/shifts/shift';
import { shared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';
import { closeProgram } from './close-program';

test('whoever works on after a handover works in the next shift, and so does whoever logs in then', async () => {
  await openShop();
  const handover = (await closeShift('normal'))!;
  shared(Interruption).register(() => 'paying');
  const closing = closeProgram();
  await vi.waitFor(() => expect(navigator().top?.name).toBe('ConfirmDialog'));
  navigator().top!.close(false);
  await closing;
  const [owner] = await database().query('SELECT merchant_id FROM local_employees');
  await shared(StorageService).saveUserCredentials({ merchantId: String(owner!.merchant_id), password: 'secret', keepShift: true, token: '', userType: 'employee', loginAccount: '100001-102' });
  expect((await openShift()).start).toEqual(handover.end);
});
