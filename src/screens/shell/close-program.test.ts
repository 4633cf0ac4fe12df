/*
 * Checks what must survive the end of the program: the border between two shifts, and a sale not
 * yet written to the disk. Both tests run on a shop opened by openShop, with real services and a
 * real database. The first goes through closeProgram and turns back at its question; the second
 * runs the closing steps directly, without the exit.
 */
import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { addPiece } from '../../services/cart/cart-lines';
import { SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { AppCleanupService } from '../../services/maintenance/app-cleanup-service';
import { AuthService } from '../../services/session/auth-service';
import { SessionSteps } from '../../services/session/session-steps';
import { StorageService } from '../../services/session/storage-service';
import { Interruption } from '../../services/shell/interruption';
import { closeShift, openShift } from '../../services/shifts/shift';
import { shared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';
import { closeProgram } from './close-program';
import { closingSteps } from './closing-steps';

test('whoever works on after a handover works in the next shift, and so does whoever logs in then', async () => {
  await openShop();
  const handover = (await closeShift('normal'))!;
  // Something has to be busy, or closeProgram would end the program without asking.
  shared(Interruption).register(() => 'paying');
  const closing = closeProgram();
  // closeProgram is not awaited yet, since it waits for the answer given below.
  await vi.waitFor(() => expect(navigator().top?.name).toBe('ConfirmDialog'));
  // The answer no makes closeProgram call continueShift, which is what this test is about.
  navigator().top!.close(false);
  await closing;
  const [owner] = await database().query('SELECT merchant_id FROM local_employees');
  await shared(StorageService).saveUserCredentials({ merchantId: String(owner!.merchant_id), password: 'secret', keepShift: true, token: '', userType: 'employee', loginAccount: '100001-102' });
  // The new shift starts exactly where the handover ended, so no sale falls between them.
  expect((await openShift()).start).toEqual(handover.end);
});

test('a sale that the disk had no room for is stored when the program ends', async () => {
  await openShop();
  // Read now, because the session is gone after the cleanup.
  const { merchantId } = shared(AuthService).currentUser!;
  await expect.poll(() => shared(SessionSteps)['begun'].size).toBeGreaterThan(5);
  const service = shared(SaleService);
  // Stands in for a full disk: each insert into open_sales fails.
  await database().execute("CREATE TRIGGER disk_full BEFORE INSERT ON open_sales BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, Product.create({ id: 1, name: '茶', price: 10 })) }));
  // The save must really fail, so that the sale is still unwritten when the closing begins.
  await expect(service.save()).rejects.toThrow('disk full');
  // There is room again before the end, so the first closing step can write the sale.
  await database().execute('DROP TRIGGER disk_full');
  await shared(AppCleanupService).cleanup(closingSteps);
  // The closing steps have closed the database and cleared the shared services; what is read next
  // comes from the file.
  await database().switchToMerchant(merchantId);
  expect(await shared(SaleStore).current('touch')).toMatchObject({ lines: [{ quantity: 1 }] });
});
