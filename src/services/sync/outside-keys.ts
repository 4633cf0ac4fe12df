import { type JsonObject, objectOf } from '../../utils/json';
import { callServer } from './server-client';

const patience = 5000;

/** The keys of a service outside the shop, which the merchant back-end hands out. Null where it gives none. */
export async function fetchOutsideKeys(type: 'glm' | 'baidu_face'): Promise<JsonObject | null> {
  const { status, body } = await callServer({ path: '/api/ai_config.php', query: { type }, timeouts: { connect: patience, send: patience, receive: patience }, keepsLogin: true });
  return status === 200 && body.code === 200 ? objectOf(body.data) : null;
}
