import { S } from '../../../l10n/localization-service';
import type { JsonObject } from '../../../utils/json';
import { callServer } from '../../sync/server-client';
import type { Session } from '../session';

/** The merchant's staff, as the server answers it; a failure is an answer too. */
export async function fetchEmployees({ merchantId }: Session): Promise<JsonObject> {
  const { status, verdict, body, message } = await callServer({ path: '/backend/merchant-backend/api/employees.php', query: { merchant_id: merchantId, page: 1, size: 100 }, keepsLogin: true });
  if (status !== 200) return { success: false, message: status ? S('login.request_failed') : message };
  // A bare list is one, too.
  return verdict === 'unclear' && Array.isArray(body.data) ? { success: true, data: body.data } : body;
}
