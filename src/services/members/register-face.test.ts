/*
 * Runs face registration against a test shop whose server also plays the outside face service,
 * once the service address points to it. Results are read from the local row, the picture folder,
 * and the records and requests of the server. Failures are brought about by dropped requests, a
 * database trigger and stored keys or tokens that no longer hold.
 */
import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { BaiduFaceService, faceServiceAddress } from '../cameras/baidu-face-service';
import { FaceSyncService, facesFolder } from '../push/face-sync-service';
import { SyncRun } from '../sync/sync-run';
import { registerFace } from './register-face';

/**
 * The two leading bytes open every JPEG; a picture without them is turned down below. With 'one'
 * behind them the file has 2 + 3 = 5 bytes, which the first test counts.
 */
const picture = (content: string): Blob => new Blob([new Uint8Array([0xff, 0xd8]), content]);
const member = { id: 5, memberNo: 'M5' };
const beginRun = async (): Promise<SyncRun> => {
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  return run;
};
const faces = () => database().query<{ face_feature_baidu: string; face_image: string; cloud_id: number }>('SELECT * FROM member_faces WHERE member_id = 5');

test('a face is put into figures by the outside service, kept, and shared with the other tills', async () => {
  const control = await openShop();
  expect(await registerFace(member, picture('one'))).toBe('faces.not_ready');
  await platform.preferences.setString(faceServiceAddress, platform.serverBase);
  expect(await registerFace(member, new Blob(['no picture']))).toBe('image check fail');
  expect(await faces()).toEqual([]);

  expect(await registerFace(member, picture('one'))).toBeNull();
  const [first] = await faces();
  expect(first!.face_feature_baidu.split(',').map(Number)).toHaveLength(128);
  expect(await platform.files.readBytes(first!.face_image)).toHaveLength(5);
  // Registering does not wait for the upload, so the server's record has to be polled for.
  await expect.poll(() => control.shop().records('member_faces').find({ member_id: 5 })).toMatchObject({ member_no: 'M5', face_feature_baidu: first!.face_feature_baidu });

  expect(await registerFace(member, picture('two'))).toBeNull();
  const [second, ...others] = await faces();
  // A second face replaces the row instead of adding one: no others are left, and the figures
  // differ.
  expect([others, second!.face_feature_baidu === first!.face_feature_baidu]).toEqual([[], false]);

  // What the books refuse leaves no picture behind.
  await database().execute("CREATE TRIGGER full_disk BEFORE UPDATE ON member_faces BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  // The trigger stops updates only, which is the way taken here because the member already has a
  // row.
  expect(await registerFace(member, picture('lost'))).toContain('disk full');
  // The picture is written before its row, so the refused one has to be removed again. That only
  // the second is left also shows that replacing the first face deleted its file.
  expect((await platform.files.list(facesFolder)).map(({ name }) => `${facesFolder}/${name}`)).toEqual([second!.face_image]);
  await database().execute('DROP TRIGGER full_disk');

  // One token served them all.
  expect(control.requests.filter(({ path }) => path.endsWith('/token'))).toHaveLength(1);
  // The stored token is overwritten with one that was never issued; registering has to succeed all
  // the same.
  await platform.secrets.set('baidu_face_access_token', 'taken back');
  expect(await registerFace(member, picture('three'))).toBeNull();
});

test('a face that could not be sent stays as it was taken here, and goes with the next download', async () => {
  const control = await openShop();
  await platform.preferences.setString(faceServiceAddress, platform.serverBase);
  const records = control.shop().records('member_faces');
  records.add({ member_id: 5, member_no: 'M5', face_feature_baidu: 'old', face_image: 'https://example.com/old.jpg' });
  control.fail('drop', { path: 'member_faces.php', action: 'save', times: 2 });
  // The answer is null although the upload is dropped: a face kept on this till counts as
  // registered.
  expect(await registerFace(member, picture('one'))).toBeNull();
  const [own] = await faces();
  const sent = () => records.find({ member_id: 5 })!.face_feature_baidu;
  // After the first download the server still has 'old', and after the second it has this till's
  // figures. The local row must keep its own figures both times, so a download may not overwrite a
  // face that is still unsent.
  for (const there of ['old', own!.face_feature_baidu]) {
    // The upload runs unawaited; without this wait the download could start before the first save
    // was even tried.
    await vi.waitFor(() => expect(control.requests.filter(({ action }) => action === 'save')).not.toHaveLength(0));
    await shared(FaceSyncService).downloadFacesFromCloud(await beginRun());
    expect([(await faces())[0]!.face_feature_baidu, sent()]).toEqual([own!.face_feature_baidu, there]);
  }
});

test('keys that the service no longer takes are replaced by those that the server has now; without any the old ones stay', async () => {
  const control = await openShop();
  await platform.preferences.setString(faceServiceAddress, platform.serverBase);
  await platform.secrets.set('baidu_face_api_key', 'revoked');
  await platform.secrets.set('baidu_face_secret_key', 'revoked');
  const service = shared(BaiduFaceService);
  await service.initialize();
  // Having keys is enough to count as configured, even if the service refuses them; that shows
  // only when a face is registered.
  expect([service.isConfigured, await registerFace(member, picture('one'))]).toEqual([true, 'faces.not_answered']);
  // Fails a single time, so the first refresh rejects and the one after it gets the server's keys.
  control.fail({ status: 200, body: { code: 404 } }, { path: 'ai_config.php', times: 1 });
  await expect(service.forceRefresh()).rejects.toThrow();
  // A failed refresh must leave the stored keys in place.
  expect(await platform.secrets.get('baidu_face_api_key')).toBe('revoked');
  await service.forceRefresh();
  expect(await registerFace(member, picture('one'))).toBeNull();
});
