/*
 * Exchanges the faces of members between the local table member_faces and the server. A download
 * first sends the rows that are still unsent, then goes through the server's whole list and lets
 * saveFace decide for each record whether to insert, overwrite or leave a row. An upload sends the
 * picture to object storage before the record, because the record carries the picture's address.
 * Both directions work within a SyncRun, and a picture that fails doesn't hold up its record.
 */
import type { Row, Values } from '../../database/executor';
import { isAddress } from '../../models/product';
import { filledText, integer, type JsonRecord, real, text } from '../../models/read-json';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, objectsOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { fetchPicture } from '../pictures/picture-file';
import { uploadToStorage } from '../sync/object-storage';
import { askServer } from '../sync/server-line';
import { SyncRun } from '../sync/sync-run';

const script = '/backend/merchant-backend/api/member_faces.php';
/** Where the pictures of members lie. */
export const facesFolder = `${folders.documents}/faces`;

/** A face that was registered on this till, as its row holds it. */
export interface FaceRecord {
  member_id: number;
  member_no: string | null;
  face_feature_baidu: string | null;
  /** A picture of the till's own folder, or an address. */
  face_image?: string | null;
  feature_version?: string | null;
  quality_score?: number | null;
}

/** Shares with the merchant's other tills by what cameras know the members. */
export class FaceSyncService {
  /** After those that the server has not got yet. A record that is damaged costs only itself. */
  async downloadFacesFromCloud(run: SyncRun): Promise<{ downloaded: number; skipped: number }> {
    const count = { downloaded: 0, skipped: 0 };
    try {
      // The cast lets a merchant number that was stored as text match as well. A row whose upload
      // fails keeps is_synced at 0 and so is picked up again by the next download.
      const unsent = await run.connection.query<Row & FaceRecord>('SELECT * FROM member_faces WHERE is_synced = 0 AND CAST(merchant_id AS INTEGER) = ?', [run.merchantId]);
      for (const face of unsent) {
        run.check();
        await this.uploadFaceToCloud(face);
      }
      const { verdict, body, message } = await askServer(run, { method: 'GET', path: `${script}?action=list`, keepsLogin: true });
      if (verdict !== 'accepted') throw new Error(message || '服务器返回失败');
      for (const face of objectsOf(body.data)) {
        run.check();
        // A record that can't be saved is logged and leaves isNews undefined, so it enters neither
        // count and the loop goes on.
        const isNews = await saveFace(run, face).catch((error: unknown) => debugLog(`⚠️ 会员人脸无法保存: ${text(face.id)} ${errorText(error)}`));
        if (isNews !== undefined) count[isNews ? 'downloaded' : 'skipped'] += 1;
      }
    } catch (error) {
      // A run that is no longer live has ended for a reason of its own and isn't worth a log line.
      // What was counted until then is returned either way.
      if (run.isLive) debugLog(`⚠️ 下载会员人脸失败: ${errorText(error)}`);
    }
    return count;
  }

  /** Answers whether the server has it. */
  async uploadFaceToCloud({ member_id, member_no, face_feature_baidu, face_image = null, feature_version = 'baidu_v1', quality_score = 0 }: FaceRecord): Promise<boolean> {
    // A face without a feature gets no run, and so answers false before anything is sent.
    const run = face_feature_baidu ? SyncRun.forCurrentMerchant() : null;
    if (!run) return false;
    try {
      await run.begin();
      // A picture that already is an address goes along unchanged; only a file of this till has to
      // be uploaded first.
      const picture = isAddress(face_image) ? face_image : await sendPicture(run, face_image);
      const record = { merchant_id: run.merchantId, member_id, member_no, face_feature: '', face_feature_baidu, face_image: picture, feature_version, quality_score };
      const { verdict, body, message } = await askServer(run, { path: `${script}?action=save`, body: record, keepsLogin: true });
      if (verdict !== 'accepted') throw new Error(message || '服务器返回失败');
      // If the picture could not be sent, the row keeps the path of its local file.
      const sent = { is_synced: 1, cloud_id: integer(objectOf(body.data)?.id), face_image: picture ?? face_image, updated_at: epochSeconds() };
      // One that was taken anew meanwhile is still to be sent.
      await run.connection.update('member_faces', sent, 'member_id = ? AND CAST(merchant_id AS INTEGER) = ? AND face_feature_baidu = ?', [member_id, run.merchantId, face_feature_baidu]);
      return true;
    } catch (error) {
      debugLog(`⚠️ 上传会员人脸失败: ${errorText(error)}`);
      return false;
    }
  }
}

/** Answers whether it was news. A face that was taken anew keeps its number there, and has another picture. */
async function saveFace({ connection, merchantId: merchant_id }: SyncRun, face: JsonRecord): Promise<boolean> {
  const [cloud_id, member_id, member_no] = [integer(face.id), integer(face.member_id), filledText(face.member_no)];
  // A number of 0 counts as missing too. The error costs only this record, since the caller
  // catches it for each one.
  if (!cloud_id || !member_id) throw new Error('缺少编号');
  const find = 'SELECT id, cloud_id, face_image, is_synced, face_feature_baidu FROM member_faces WHERE CAST(merchant_id AS INTEGER) = ? AND';
  // A match by member_no comes first in the joined list and so wins over a match by member_id.
  const [known] = [...(member_no ? await connection.query(`${find} member_no = ?`, [merchant_id, member_no]) : []), ...(await connection.query(`${find} member_id = ?`, [merchant_id, member_id]))];
  // Taken here, and newer than what the server has.
  if (known?.is_synced === 0 && known.face_feature_baidu) return false;
  const address = isAddress(face.face_image) ? face.face_image : null;
  // The name is made from the address, so another address normally means another file. For
  // merchant 7 and face 12, "a/new-face.jpg?v=2" loses its query, then its folders, then the
  // hyphen, and becomes "7_12_newface.jpg". The query has to go first, as a slash within it would
  // be taken for the last folder.
  const file = address && `${facesFolder}/${merchant_id}_${cloud_id}_${address.replace(/\?.*/, '').replace(/.*\//, '').replace(/[^\w.]/g, '').slice(-60)}`;
  // The local file is preferred; if it can't be fetched, the address is stored and a later
  // download tries again.
  const picture = (file && (await hasPicture(address, file)) ? file : address) ?? text(face.face_image);
  const updated_at = epochSeconds();
  // The same face with the same picture is no news. The row may hold that picture as a file or,
  // after a failed fetch, as its address; in the second case the path replaces the address once
  // the file is there.
  if (known?.cloud_id === cloud_id && (!address || [file, address].includes(text(known.face_image)))) {
    if (picture !== known.face_image) await connection.update('member_faces', { face_image: picture, member_no, updated_at }, 'id = ?', [known.id!]);
    return false;
  }
  // Also overwrites a known row completely, created_at included. With is_synced at 1 the face
  // isn't sent back to the server it came from.
  const row: Values = {
    merchant_id,
    member_id,
    member_no,
    face_feature: text(face.face_feature) ?? '',
    face_feature_baidu: text(face.face_feature_baidu) ?? '',
    face_image: picture,
    feature_version: text(face.feature_version) ?? 'v1',
    quality_score: real(face.quality_score) ?? 0,
    is_synced: 1,
    cloud_id,
    created_at: updated_at,
    updated_at,
  };
  await (known ? connection.update('member_faces', row, 'id = ?', [known.id!]) : connection.insert('member_faces', row));
  return true;
}

async function hasPicture(address: string, file: string): Promise<boolean> {
  try {
    // A file of that name is taken for the picture without fetching it again, which relies on the
    // name following the address.
    if (await platform.files.status(file)) return true;
    await platform.files.makeFolder(facesFolder);
    return (await fetchPicture(address, file, { send: 10_000, receive: 15_000 })) === 200;
  } catch (error) {
    debugLog(`⚠️ 会员照片下载失败: ${errorText(error)}`);
    return false;
  }
}

/** The record can go without its picture. */
async function sendPicture({ merchantId }: SyncRun, file: string | null): Promise<string | null> {
  if (!file) return null;
  try {
    const bytes = await platform.files.readBytes(file);
    // The object is always called face.jpg, whatever the local file is named; the merchant's
    // number is part of its folder.
    return (await uploadToStorage(new File([bytes as Uint8Array<ArrayBuffer>], 'face.jpg'), `faces/${merchantId}`)).url;
  } catch (error) {
    debugLog(`⚠️ 会员照片上传失败: ${errorText(error)}`);
    return null;
  }
}
