/*
 * Finds the 32 hexadecimal digits that identify the machine. A well-formed stored code wins;
 * otherwise one is derived from the hardware and stored, so the same hardware data gives the same
 * code again. Without any hardware data it throws a `DeviceCodeException`.
 */
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { sha256 } from '../../utils/sha256';

export class DeviceCodeException extends Error {
  override readonly name = 'DeviceCodeException';

  override toString(): string {
    return `设备码不可用：${this.message}`;
  }
}

const preference = 'device_code';

/** The code by which servers and other tills know this machine: made of its hardware, so that a reinstalled till keeps it. */
export async function resolveDeviceCode(): Promise<string> {
  const stored = platform.preferences.getString(preference)?.trim().toUpperCase() ?? '';
  if (/^[0-9A-F]{32}$/.test(stored)) return stored;
  const identity = await readHardwareId();
  if (!identity) throw new DeviceCodeException('读不到设备硬件标识（Android ANDROID_ID / 设备指纹）。请确认应用已获得必要权限后重启程序。');
  const code = (await sha256(identity)).slice(0, 32).toUpperCase();
  // A failed write is only logged, since the code can be derived again at the next start.
  await platform.preferences.setString(preference, code).catch((error: unknown) => debugLog(`⚠️ 写入设备码本地记录失败: ${error}`));
  return code;
}

async function readHardwareId(): Promise<string> {
  try {
    const { hardwareId, brand, model, fingerprint } = await platform.device.information();
    // With no `hardwareId`, brand "a", model "b" and fingerprint "c" give "a_b_c".
    return hardwareId || `${brand}_${model}_${fingerprint}`;
  } catch (error) {
    debugLog(`⚠️ 获取Android设备ID失败: ${error}`);
    return '';
  }
}
