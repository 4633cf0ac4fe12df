/*
 * Registers a new merchant with the server and returns the id from its reply. The fields go out as
 * one multipart form, the reply is parsed leniently for a JSON object, and transport failures and
 * refusals both come out as an Error whose message is already meant for the user.
 */
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { errorCode } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { exchange, serverUrl, type TextAnswer } from '../../../utils/http';
import { objectOf } from '../../../utils/json';
import { parseJsonBody, textOf } from './login-answer';

export type Industry = 'retail' | 'catering';

export interface NewMerchant {
  phone: string;
  merchantName: string;
  password: string;
  contactPerson: string;
  industry: Industry;
}

const timeouts = { connect: 15_000, send: 15_000, receive: 15_000 };
const troubles: Readonly<Record<string, TextKey>> = {
  CONNECT_TIMEOUT: 'register.timed_out',
  SEND_TIMEOUT: 'register.timed_out',
  RECEIVE_TIMEOUT: 'register.timed_out',
  NO_CONNECTION: 'register.no_server',
  CONNECTION: 'register.no_server',
};

/** Opens an account on the server and answers the merchant id; an error carries the reason for the user. */
export async function signUpMerchant(merchant: NewMerchant): Promise<string> {
  console.log(`商户注册: ${merchant.phone}, ${merchant.merchantName}`);
  const { status, text } = await send(merchant);
  const answer = parseJsonBody(text, '商户注册');
  // Success takes a status below 300 and a literal `success: true`; a reply without a JSON object
  // is null and fails here too. The server's own message is preferred, and a missing or empty one
  // falls back to the general text.
  if (status >= 300 || answer?.success !== true) throw new Error(textOf(answer?.message) ?? S('register.failed'));
  const merchantId = textOf(objectOf(answer.data)?.merchant_id) ?? '';
  console.log(`✅ 商户注册成功: 商户ID ${merchantId}, 分片 ${calculateShardId(merchantId)}`);
  return merchantId;
}

async function send({ phone, merchantName, password, contactPerson, industry }: NewMerchant): Promise<TextAnswer> {
  const fields = { action: 'register', phone, merchant_name: merchantName, password, contact_person: contactPerson, industry_id: industry === 'retail' ? '1' : '2' };
  const multipart = Object.entries(fields).map(([name, text]) => ({ name, text }));
  try {
    return await exchange('POST', serverUrl('/api/auth/register.php'), { multipart, timeouts });
  } catch (error) {
    // Codes that are not in the table get the general text; the original error survives as the
    // cause.
    throw new Error(S(troubles[errorCode(error)] ?? 'register.failed'), { cause: error });
  }
}

/** Which part of the server's storage holds the merchant, from 0 to 49. */
function calculateShardId(merchantId: string): number {
  // BigInt keeps long ids exact, where Number would round beyond 2^53. For example, "1234" gives
  // 34. The result goes into the log line only.
  if (/^\d+$/.test(merchantId)) return Number(BigInt(merchantId) % 50n);
  debugLog(`⚠️ 商户ID不是整数，无法计算分片: ${merchantId}`);
  return 0;
}
