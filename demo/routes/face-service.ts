import { createHash } from 'node:crypto';
import { Refusal, type Routes } from '../call';

/** What the back-end hands out to whoever is logged in. */
export const faceKeys = { api_key: 'demo-face-key', secret_key: 'demo-face-secret' };

const token = 'demo-face-token';

/** Stands in for the service that puts a face into figures: the same picture always gets the same. */
export const faceServiceRoutes: Routes = {
  'POST /oauth/2.0/token': {
    open: true,
    answer({ query: { client_id, client_secret } }) {
      if (client_id !== faceKeys.api_key || client_secret !== faceKeys.secret_key) throw new Refusal(401, 'Client authentication failed');
      return { access_token: token, expires_in: 2_592_000 };
    },
  },
  'POST /rest/2.0/face/v1/feature': {
    open: true,
    answer({ query: { access_token }, body: { image } }) {
      if (access_token !== token) return { error_code: 110, error_msg: 'Access token invalid or no longer valid' };
      const picture = Buffer.from(String(image), 'base64');
      if (picture.readUInt16BE() !== 0xffd8) return { error_code: 222_203, error_msg: 'image check fail' };
      const digest = createHash('sha512').update(picture).digest();
      const floats = Float32Array.from({ length: 128 }, (_, place) => digest[place % 64]! / 128 - 1);
      return { error_code: 0, error_msg: 'SUCCESS', result: { face_num: 1, face_list: [{ feature: Buffer.from(floats.buffer).toString('base64') }] } };
    },
  },
};
