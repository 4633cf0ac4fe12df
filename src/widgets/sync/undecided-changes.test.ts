import { expect, onTestFinished, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { getProductByBarcode } from '../../services/products/product-lookups';
import { Notices } from '../../services/shell/notices';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { followChanges } from './undecided-changes';

test('an import that arrives at the server only after a restart is told of, and its goods come here', async () => {
  const control = await openShop();
  speakChinese();
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  await download();
  const data = { rows: [['6981', '馕', '个', '', '5.0', '0', '', '', '', '1']], probe: '6981' };
  await database().insert('server_changes', { change_no: 'I1', kind: 'importProducts', data: JSON.stringify(data), seen: '{"isThere":false}', sent_at: Date.now() });
  onTestFinished(followChanges());
  await vi.waitFor(() => expect(control.requests).toContainEqual(expect.objectContaining({ query: expect.objectContaining({ search: '6981' }) })));
  control.shop().records('products').add({ barcode: '6981', product_name: '馕', retail_price: 5, status: 1 });
  await vi.waitFor(() => expect(shared(Notices).current).toMatchObject([{ topic: 'I1', kind: 'success' }]), { timeout: 20_000 });
  await vi.waitFor(async () => expect(await getProductByBarcode('6981')).toMatchObject({ name: '馕' }), { timeout: 20_000 });
});
