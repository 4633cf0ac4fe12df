import { currentId, database } from '../../database/database-helper';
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
    await platform.files.makeFolder(facesFolder);
    await platform.files.writeBytes(face_image, jpeg);

    const face = { member_id, member_no: memberNo, face_feature_baidu: feature.map(withPoint).join(','), face_image };
    const known = 'member_id = ? AND CAST(merchant_id AS INTEGER) = ?';
    const updated_at = epochSeconds();
    const before = await books.transaction('register face', async (txn) => {
      const [row] = await txn.query<{ face_image: string | null }>(`SELECT face_image FROM member_faces WHERE ${known}`, [member_id, merchant_id]);
      if (row) await txn.update('member_faces', { ...face, is_synced: 0, updated_at }, known, [member_id, merchant_id]);
      else await txn.insert('member_faces', { ...face, merchant_id, face_feature: '', feature_version: 'baidu_only_v1', created_at: updated_at, updated_at });
      return row?.face_image;
    });
    if (before && !isAddress(before)) await platform.files.remove(before).catch(() => undefined);
    if (books.isOpen) void shared(FaceSyncService).uploadFaceToCloud({ ...face, feature_version: 'baidu_only_v1' });
    return null;
  } catch (error) {
    return errorText(error);
  }
}

/** Other programs read the figures too: a whole one has its point. */
const withPoint = (value: number): string => (Number.isInteger(value) ? value.toFixed(1) : String(value));
