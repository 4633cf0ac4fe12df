import { errorCode } from '../../../platform';

const unreadable = '服务器返回的数据格式不正确，可能正在维护或升级。请稍后重试；持续出现请联系客服（清除缓存解决不了这个问题）';
const failed = '网络请求失败，请稍后重试';

const byCode: Readonly<Record<string, string>> = {
  CONNECT_TIMEOUT: '连接服务器超时，请检查网络后重试',
  SEND_TIMEOUT: '连接服务器超时，请检查网络后重试',
  RECEIVE_TIMEOUT: '连接服务器超时，请检查网络后重试',
  BAD_CERTIFICATE: '服务器证书异常，请检查系统时间是否正确',
  NO_CONNECTION: '连不上服务器，请检查网络',
  CONNECTION: '连不上服务器，请检查网络',
  CANCELLED: failed,
  OTHER: failed,
};

/** What to tell the user of an error that ended a login. */
export function describeLoginError(error: unknown): string {
  const text = String(error);
  if (error instanceof SyntaxError || text.includes('FormatException')) return unreadable;
  // The last two are what a host on a terminal calls a network that is not there.
  return byCode[errorCode(error)] ?? (/SocketException|Failed host lookup/.test(text) ? '网络不可用，请检查网线或 WiFi' : `登录失败：${text}`);
}
