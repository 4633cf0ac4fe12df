import { debugLog } from '../../../utils/debug-logger';
import { type JsonObject, objectOf, parseJson } from '../../../utils/json';

/** The server has answered something that is no answer to a login. */
export class FormatException extends Error {
  override readonly name = 'FormatException';
}

/** Null and empty texts count as absent. */
export const textOf = (value: unknown): string | null => (value == null || value === '' ? null : String(value));

/** The JSON object of an answer, also where a warning of the server stands before or after it. */
export function parseJsonBody(text: string, request: string): JsonObject | null {
  const start = text.indexOf('{');
  const whole = parseJson(text);
  const object = objectOf(whole ?? parseJson(text.slice(start, text.lastIndexOf('}') + 1)));
  // Behind the first brace there may be a token: only what stands before it is ever shown.
  const visible = shorten(start < 0 ? text : text.slice(0, start));
  if (!object) debugLog(`❌ [${request}] 服务器返回的不是 JSON 对象（共${text.length}字符）: ${visible}`);
  else if (whole === undefined) debugLog(`⚠️ [${request}] 响应前后有杂质，已提取出 JSON 部分: ${visible}`);
  return object;
}

function shorten(text: string): string {
  const line = text.replaceAll('\n', ' ').replaceAll('\r', '');
  return line.length > 300 ? `${line.slice(0, 300)}…(共${text.length}字符)` : line;
}
