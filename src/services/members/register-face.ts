import type { DatabaseConnection } from '../../database/connection';
import { currentId, database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { isAddress } from '../../models/product';
import { platform } from '../../platform';
import { errorText } from '../../utils/error-text';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { BaiduFaceService } from '../cameras/baidu-face-service';
import { FaceSyncService, facesFolder } from '../push/face-sync-service';

/** Keeps by which face a member is known, here and on the merchant's other tills. Answers why not, in words for the cashier. */
export async function registerFace({ id, memberNo }: Pick<Member, 'id' | 'memberNo'>, picture: Blob): Promise<string | null> {
  try {
    // The file of the merchant whose member it is, also where the service answers after the end of the login.
    const books = await database().database();
    const merchant_id = database().currentMerchantIdInt;
    const member_id = currentId('members', id);
    if (merchant_id === null || member_id === null) return S('faces.nobody');
    const jpeg = new Uint8Array(await picture.arrayBuffer());
    const feature = await shared(BaiduFaceService).extractFaceFeature(jpeg);
    const face_image = `${facesFolder}/${merchant_id}_member_${member_id}_${Date.now()}.jpg`;
    const face = { member_id, member_no: memberNo, face_feature_baidu: feature.map(withPoint).join(','), face_image };
    await platform.files.makeFolder(facesFolder);
    try {
      await platform.files.writeBytes(face_image, jpeg);
      await removePicture(await storeFace(books, merchant_id, face));
    } catch (error) {
      // No row names it.
      await removePicture(face_image);
      throw error;
    }
    if (books.isOpen) void shared(FaceSyncService).uploadFaceToCloud({ ...face, feature_version: 'baidu_only_v1' });
    return null;
  } catch (error) {
    return errorText(error);
  }
}

/** Answers the picture that the member was known by so far. */
const storeFace = (books: DatabaseConnection, merchant_id: number, face: Values & { member_id: number }): Promise<string | null> =>
  books.transaction('register face', async (txn) => {
    const known = 'member_id = ? AND CAST(merchant_id AS INTEGER) = ?';
    const updated_at = epochSeconds();
    const [row] = await txn.query<{ face_image: string | null }>(`SELECT face_image FROM member_faces WHERE ${known}`, [face.member_id, merchant_id]);
    if (row) await txn.update('member_faces', { ...face, is_synced: 0, updated_at }, known, [face.member_id, merchant_id]);
    else await txn.insert('member_faces', { ...face, merchant_id, face_feature: '', feature_version: 'baidu_only_v1', created_at: updated_at, updated_at });
    return row?.face_image ?? null;
  });

async function removePicture(picture: string | null): Promise<void> {
  if (picture && !isAddress(picture)) await platform.files.remove(picture).catch(() => undefined);
}

/** Other programs read the figures too: a whole one has its point. */
const withPoint = (value: number): string => (Number.isInteger(value) ? value.toFixed(1) : String(value));
