/*
 * Asks the server for a merchant's staff and hands back an object whatever happens, so that
 * callers need not catch a failed request.
 */
import { exchange, serverUrl } from '../../utils/http';
import { type JsonObject, objectOf } from '../../utils/json';
import type { Session } from './session';

/** The merchant's staff, as the server answers it; a failure is an answer too. */
export async function fetchEmployees({ merchantId, token }: Session): Promise<JsonObject> {
  try {
    const { status, text } = await exchange('GET', serverUrl('/backend/merchant-backend/api/employees.php'), {
      headers: token ? { authorization: `Bearer ${token}` } : {},
      query: { merchant_id: merchantId, page: 1, size: 100 },
    });
    if (status !== 200) return { success: false, message: '请求失败' };
    const answer: unknown = JSON.parse(text);
    // An object passes as it came; where objectOf finds none, the value is wrapped as data.
    return objectOf(answer) ?? { success: true, data: answer };
  } catch (error) {
    return { success: false, message: String(error) };
  }
}
