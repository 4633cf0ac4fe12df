/*
 * Runs the order list and the face exchange against the demo server and compares what they leave
 * in the local tables. Each test starts from a shop opened afresh, changes records on the server's
 * side through there(), lets a service work and reads the rows back through all(). The steps
 * within a test build on each other: later expectations count on the orders, refunds and pictures
 * that earlier steps left behind, so they can't be reordered.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../demo/control';
import { demoMerchant } from '../../../demo/server';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { leaveUnpicked, updateOrderStatus } from '../orders/sorting-orders';
import { callServer } from '../sync/server-client';
import { SyncRun } from '../sync/sync-run';
import { FaceSyncService } from './face-sync-service';
import { SortingOrderSyncService } from './sorting-order-sync-service';

let control: Control;

beforeEach(async () => {
  control = await openShop();
});

const there = (kind: Parameters<ReturnType<Control['shop']>['records']>[0]) => control.shop().records(kind);
const all = (sql: string) => database().query(sql);

/**
 * Needs a current merchant, which openShop has to have provided: without one there is no run, and
 * the call on it would throw.
 */
async function begin(): Promise<SyncRun> {
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  return run;
}

test('orders to be picked follow a download; what was done with them here stays done', async () => {
  const usual = { payment_status: 'sorting_pending', original_amount: '12.50', final_amount: '12.50', created_at: '2026-01-02 03:04:05', items: [{ product_id: 3, product_name: '梨', unit_price: '5.00', quantity: '2.50' }] };
  // The two orders differ only in paid_amount. S2 names 12.50 as paid and is expected as 'paid',
  // while S1 names nothing and stays 'sorting_pending'.
  const [unpaid, paid] = [there('orders').add({ ...usual, order_no: 'S1' }), there('orders').add({ ...usual, order_no: 'S2', paid_amount: '12.50' })];
  await download();
  const orders = () => all('SELECT order_no, cloud_id, payment_status, sorting_status, sync_status, final_amount, created_at FROM orders ORDER BY order_no');
  // A date and time without a zone is read as local time, so the expected seconds fit whatever
  // zone the test runs in.
  const created_at = new Date('2026-01-02T03:04:05').getTime() / 1000;
  const first = { order_no: 'S1', cloud_id: unpaid.id, payment_status: 'sorting_pending', sorting_status: 'pending', sync_status: 1, final_amount: 12.5, created_at };
  const second = { ...first, order_no: 'S2', cloud_id: paid.id, payment_status: 'paid' };
  // The orders need not be there yet when download() returns, so the query is repeated until both
  // rows match.
  await expect.poll(orders).toEqual([first, second]);
  expect(await all('SELECT product_name, unit_price, quantity, subtotal FROM order_items')).toEqual(Array.from({ length: 2 }, () => ({ product_name: '梨', unit_price: 5, quantity: 2.5, subtotal: 12.5 })));

  // S1 is picked on this till while the server still lists it, now with an amount of 99. The row
  // has to keep 'completed' and its 12.5.
  await updateOrderStatus('S1');
  there('orders').change(unpaid, { final_amount: 99 });
  const service = shared(SortingOrderSyncService);
  // The count is of orders that were listed, not of new rows: both are known already and it still
  // says 2.
  expect(await service.downloadSortingPendingOrders(await begin())).toEqual({ success: true, downloaded: 2, message: '下载完成' });
  expect(await orders()).toEqual([{ ...first, payment_status: 'sorting_completed', sorting_status: 'completed' }, second]);
  // Two orders of one line each: a repeated download must not store their lines a second time.
  expect(await all('SELECT id FROM order_items')).toHaveLength(2);

  // Another till has picked one, and the shop has changed the other that waits.
  there('orders').change(paid, { payment_status: 'sorting_completed' });
  // S3 starts with the usual quantity of 2.5, which is what the delayed answer below will carry.
  const third = there('orders').add({ ...usual, order_no: 'S3' });
  await service.downloadSortingPendingOrders(await begin());
  // An answer that was overtaken by a newer one says nothing.
  let arrive!: () => void;
  // The answer is held back until arrive() is called. It is held only once, so that the newer
  // request further down gets through.
  control.fail({ until: new Promise<void>((resolve) => (arrive = resolve)) }, { action: 'sorting_pending', times: 1 });
  const asked = control.requests.length;
  const overtaken = service.downloadSortingPendingOrders(await begin());
  // Waits until the server has made up the delayed answer. If S3 were changed before that, the old
  // answer would hold the new quantity too and the test would prove nothing.
  await expect.poll(() => control.requests.slice(asked).find(({ action }) => action === 'sorting_pending')?.answer).toBeTruthy();
  there('orders').change(third, { items: [{ ...usual.items[0]!, quantity: 4 }] });
  await service.downloadSortingPendingOrders(await begin());
  // Let go only after the newer run has stored a quantity of 4. If the late answer were still
  // applied, S3 would fall back to 2.5.
  arrive();
  await overtaken;
  expect(await all("SELECT order_no, sorting_status, quantity FROM orders JOIN order_items ON order_id = orders.id WHERE order_no IN ('S2', 'S3')")).toEqual([
    { order_no: 'S2', sorting_status: 'unlisted', quantity: 2.5 },
    { order_no: 'S3', sorting_status: 'pending', quantity: 4 },
  ]);
  // S2 returns to the list with other lines, another total and a payment of 0 in cash. The
  // expected row takes the total of 20 and the quantity of 4 from it, but keeps the 12.5 that were
  // paid and takes no payment method.
  const offered = { payment_status: 'sorting_pending', payment_method: 'cash', paid_amount: 0, final_amount: 20, items: [{ ...usual.items[0]!, quantity: 4 }] };
  there('orders').change(paid, offered);
  await service.downloadSortingPendingOrders(await begin());
  // An answer without a list says nothing of what waits.
  control.fail({ status: 200, body: { success: true, data: {} } }, { action: 'sorting_pending', times: 1 });
  // Were a missing list read as an empty one, S2 would turn 'unlisted' here; it is expected to be
  // 'pending' still.
  await service.downloadSortingPendingOrders(await begin());
  const ofPaid = () => all("SELECT payment_status, payment_method, orders.paid_amount, final_amount, sorting_status, quantity FROM orders JOIN order_items ON order_id = orders.id WHERE order_no = 'S2'");
  const changed = { payment_status: 'paid', payment_method: null, paid_amount: 12.5, final_amount: 20, sorting_status: 'pending', quantity: 4 };
  expect(await ofPaid()).toEqual([changed]);
  // Its refund knows the lines as they are.
  const [{ id: order_id }] = (await all("SELECT id FROM orders WHERE order_no = 'S2'")) as [{ id: number }];
  // The refund exists only in the local table. From here on the server's return to a quantity of
  // 2.5 must leave S2 as it was, with 4.
  await database().insert('refunds', { merchant_id: Number(demoMerchant.merchantId), order_id, order_no: 'S2', refund_no: 'R2', refund_amount: 5, operator_id: 1 });
  there('orders').change(paid, { items: usual.items });
  await service.downloadSortingPendingOrders(await begin());
  expect(await ofPaid()).toEqual([changed]);

  // Its customer has collected it as it was, and the shop changes it all the same.
  await leaveUnpicked(['S3'], 'ended');
  // The remark only gives the server's record a change; the status 'ended' that was set on this
  // till has to outlast it.
  there('orders').change(third, { remark: '谢谢' });
  await service.downloadSortingPendingOrders(await begin());
  expect(await all("SELECT sorting_status FROM orders WHERE order_no = 'S3'")).toEqual([{ sorting_status: 'ended' }]);

  // The first one's status gets there by itself as well, and it is no longer listed then.
  await upload();
  // Sixty more orders make the list longer than one page, and the second page is refused. The 50
  // of the first page stay stored although the download as a whole reports failure.
  for (let index = 0; index < 60; index++) there('orders').add({ ...usual, order_no: `T${index}` });
  control.fail({ status: 200, body: { success: false, message: '稍后再试' } }, { action: 'sorting_pending', when: ({ query }) => query.page === '2' });
  expect(await service.downloadSortingPendingOrders(await begin())).toEqual({ success: false, downloaded: 50, message: '稍后再试' });
  // The first page held S2, S3 and 48 of the new orders; S1, which is not listed any more, makes
  // it 51.
  expect(await orders()).toHaveLength(51);
});

test('faces come with their pictures, a new one in place of the old; a damaged record costs only itself', async () => {
  const [one, two] = there('members').all();
  // Writes the content to the same local file each time and uploads it, so a picture is told from
  // an earlier one only by the address that comes back.
  const picture = async (content: string) => {
    await platform.files.writeText('documents/face.jpg', content);
    return ((await callServer({ method: 'POST', path: '/api/merchant/upload-image', multipart: [{ name: 'file', file: 'documents/face.jpg', contentType: 'image/jpeg' }] })).body.data as { url: string }).url;
  };
  const faces = there('member_faces');
  const face = faces.add({ member_id: one!.id, member_no: one!.member_no, face_feature_baidu: 'f1', face_image: await picture('old') });
  // Has no member_id, so it can't be saved. It counts neither as downloaded nor as skipped, which
  // is why three records give 2 and 0.
  faces.add({ member_no: 'nobody' });
  faces.add({ member_id: two!.id, member_no: two!.member_no, face_feature_baidu: 'f2' });
  const service = shared(FaceSyncService);
  const stored = () => all('SELECT member_id, cloud_id, face_feature_baidu, face_image FROM member_faces ORDER BY member_id');
  expect(await service.downloadFacesFromCloud(await begin())).toEqual({ downloaded: 2, skipped: 0 });
  expect(await service.downloadFacesFromCloud(await begin())).toEqual({ downloaded: 0, skipped: 2 });
  // The new picture has a new address, and that makes the face news again; the face without a
  // picture is skipped as before.
  faces.change(face, { face_image: await picture('new'), face_feature_baidu: 'f3' });
  expect(await service.downloadFacesFromCloud(await begin())).toEqual({ downloaded: 1, skipped: 1 });
  const [{ face_image: file }] = (await stored()) as [{ face_image: string }];
  // The row names a local file and not the address, and that file holds the second picture.
  expect(await platform.files.readText(file)).toBe('new');
  expect(await stored()).toMatchObject([{ member_id: one!.id, cloud_id: face.id, face_feature_baidu: 'f3' }, { member_id: two!.id, face_feature_baidu: 'f2' }]);

  const own = { member_id: 901, member_no: 'M901', face_feature_baidu: 'own', face_image: 'documents/faces/none.jpg' };
  await database().insert('member_faces', { merchant_id: Number(demoMerchant.merchantId), ...own });
  // Without a feature there is nothing to recognise the member by, and the upload answers false.
  expect(await service.uploadFaceToCloud({ ...own, face_feature_baidu: null })).toBe(false);
  expect(await service.uploadFaceToCloud(own)).toBe(true);
  // The local picture file doesn't exist. The record is sent all the same, with null for its
  // picture.
  expect(faces.find({ member_id: 901 })).toMatchObject({ face_feature_baidu: 'own', face_image: null });
  expect(await all("SELECT is_synced FROM member_faces WHERE member_id = 901 AND cloud_id IS NOT NULL")).toEqual([{ is_synced: 1 }]);
});
