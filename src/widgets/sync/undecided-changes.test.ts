/*
 * Checks what followChanges does with changes whose outcome at the server is unknown. Each test
 * puts a row into server_changes by hand, as if left over from an earlier run, and then starts
 * followChanges against a test shop. The first lets the outcome be found at the server, the second
 * needs a person's answer. The function that followChanges returns is given to onTestFinished, so
 * the loop does not outlive its test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { saveDocument } from '../../services/inventory/document-changes';
import { getProductByBarcode } from '../../services/products/product-lookups';
import { PermissionService } from '../../services/session/permission-service';
import { Notices } from '../../services/shell/notices';
import { NetworkManager } from '../../services/sync/network-manager';
import { registerShared, shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { followChanges } from './undecided-changes';

test('an import that arrives at the server only after a restart is told of, and its goods come here', async () => {
  const control = await openShop();
  speakChinese();
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  await download();
  const data = { rows: [['6981', '馕', '个', '', '5.0', '0', '', '', '', '1']], probe: '6981' };
  await database().insert('server_changes', { change_no: 'I1', kind: 'importProducts', data: JSON.stringify(data), seen: '{"isThere":false}', sent_at: Date.now() });
  onTestFinished(followChanges());
  // The request shows that the server was searched while the product was still absent. Adding it
  // before this point would not test a late arrival.
  await vi.waitFor(() => expect(control.requests).toContainEqual(expect.objectContaining({ query: expect.objectContaining({ search: '6981' }) })));
  control.shop().records('products').add({ barcode: '6981', product_name: '馕', retail_price: 5, status: 1 });
  await vi.waitFor(() => expect(shared(Notices).current).toMatchObject([{ topic: 'I1', kind: 'success' }]));
  // The notice alone is not enough: the product must also be readable through the till's own
  // lookup, which follows from the sync that settleAll asks for.
  await vi.waitFor(async () => expect(await getProductByBarcode('6981')).toMatchObject({ name: '馕' }));
});

test('how a delivery ended is decided by somebody who may receive goods, and by nobody where the till was locked meanwhile', async () => {
  await openShop();
  speakChinese();
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  // Only the quantity tells the deliveries apart: 10 is already saved, 11 is the undecided one and
  // 12 is a new attempt.
  const inboundOf = (quantity: number) => ({ supplier_id: 1, supplier_name: '绿源', inbound_date: '2026-12-01', status: 'approved', products: [{ product_id: 1, product_name: '苹果', quantity, unit_price: 2 }] });
  expect(await saveDocument('1', 'purchase_inbound', null, inboundOf(10))).toMatchObject({ state: 'done' });
  // One that is not quite like it stands at the server: only a person can tell.
  const data = { type: 'purchase_inbound', stored: null, body: inboundOf(11), here: {} };
  await database().insert('server_changes', { change_no: 'I2', kind: 'addDocument', data: JSON.stringify(data), seen: '{"alike":[],"similar":[]}', sent_at: 0 });
  onTestFinished(followChanges());
  const question = () => shared(Notices).current.find(({ topic }) => topic === 'I2');
  // Waits for the notice and answers it, which runs decide. It is called three times because the
  // notice has to return after each attempt that settled nothing.
  const check = async (): Promise<void> => {
    await vi.waitFor(() => expect(question()).toMatchObject({ action: { text: '核对' } }));
    shared(Notices).answer(question()!);
  };
  const isOpen = async () => (await database().query("SELECT 1 FROM server_changes WHERE change_no = 'I2'")).length > 0;

  // Kept in a variable so that the answer can be swapped further down without registering the
  // service again.
  const may = { hasPosPermission: (module: string) => module !== 'purchase' };
  registerShared(PermissionService, may as unknown as PermissionService);
  await check();
  expect(await saveDocument('3', 'purchase_inbound', null, inboundOf(12))).toEqual({ state: 'refused', message: '您没有"采购入库"的权限' });
  // Without the right no question was opened, and the change is still undecided.
  expect([navigator().top?.name, await isOpen()]).toEqual([undefined, true]);
  may.hasPosPermission = () => true;
  await check();
  // Replacing all layers takes the question away unanswered. That must count neither as yes nor as
  // no, so the notice comes back and the row stays.
  navigator().replaceAll('/login', { isLockScreen: true });
  navigator().replaceAll('/pos');
  await check();
  expect(await isOpen()).toBe(true);
  navigator().top!.close(true);
  await vi.waitFor(async () => expect(await isOpen()).toBe(false));
});
