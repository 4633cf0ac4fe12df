/*
 * Answers what a till asks about itself: registration, heartbeat, updates and notices. The update
 * check and the package download both read the backend's single update, so the size and content
 * offered are those that are then served.
 */
import { createHash } from 'node:crypto';
import { Refusal, type Routes } from '../call';
import { present } from './resource';

const api = '/api/device.php';

export const deviceRoutes: Routes = {
  'GET /health': { open: true, answer: () => ({ status: 'ok' }) },
  [`POST ${api} register`]: {
    open: true,
    answer({ backend, body }) {
      const { device_code } = body;
      if (!present(device_code)) return { success: false, message: '缺少设备码' };
      const devices = backend.records('devices');
      // Registering again with the same code changes the known row instead of adding a second one.
      const known = devices.find({ device_code });
      if (known) devices.change(known, body);
      else devices.add(body);
      return { success: true, message: '设备注册成功' };
    },
  },
  [`POST ${api} heartbeat`]: { open: true, answer: () => ({ success: true }) },
  [`GET ${api} check_update`]: {
    open: true,
    answer({ backend: { update }, query: { version }, origin }) {
      // Versions are compared only for equality, so a till at 2.0 is offered an update of 1.9 too.
      if (!update || update.version === version) return { success: true, has_update: false, current_version: version, latest_version: version };
      return {
        success: true,
        has_update: true,
        force_update: update.force ?? false,
        current_version: version,
        latest_version: update.version,
        version_name: `V${update.version}`,
        download_url: `${origin}/packages/${update.fileName ?? `till-${update.version}.apk`}`,
        file_size: update.content.length,
        file_md5: update.md5 ?? createHash('md5').update(update.content).digest('hex'),
        update_log: update.log ?? '',
      };
    },
  },
  'GET /packages/*': {
    open: true,
    // The file name in the address isn't looked at: whatever name is asked for, the current update
    // is sent.
    answer({ backend: { update } }) {
      if (!update) throw new Refusal(404, '安装包不存在');
      return { content: update.content, type: 'application/octet-stream' };
    },
  },
  [`GET ${api} get_ads`]: {
    open: true,
    answer: () => ({ success: true, data: [{ id: 1, title: '欢迎使用', content: '这是演示门店的公告。', link_url: null, ad_type: 'notice' }] }),
  },
};
