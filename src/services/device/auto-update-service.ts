import { makeAutoObservable, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { type HttpResponse, isPrivateLine } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import type { UpdateInfo } from './device-answers';

const downloadDir = 'support/update_temp';
const downloadId = 'update';
const redirectsAllowed = 5;

/** Brings a newer version of the till onto the machine and hands it to the installer. */
export class AutoUpdateService {
  downloading = false;
  /** From 0 to 1. */
  progress = 0;
  status = '';

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  /** Answers the path of the package, or null when there is none that may be installed. */
  async downloadUpdate({ latestVersion, downloadUrl, fileMd5 }: UpdateInfo): Promise<string | null> {
    if (this.downloading || !downloadUrl) return null;
    this.downloading = true;
    this.progress = 0;
    this.report(S('update.preparing'));
    const stopListening = platform.on('http.progress', ({ id, direction, done, total }) => {
      if (id !== downloadId || direction !== 'receive' || total <= 0) return;
      runInAction(() => {
        this.progress = done / total;
        this.status = S('update.progress', { done: mebibytes(done), total: mebibytes(total) });
      });
    });
    try {
      const path = `${downloadDir}/${packageName(latestVersion, downloadUrl)}`;
      // Packages of earlier updates are of no use any more.
      await platform.files.remove(downloadDir);
      this.report(S('update.fetching_version', { version: latestVersion }));
      await download(downloadUrl, path);
      if (fileMd5 && (await platform.files.md5(path)) !== fileMd5.toLowerCase()) {
        await platform.files.remove(path);
        throw new Error('安装包校验失败');
      }
      this.progress = 1;
      this.report(S('update.fetched'));
      return path;
    } catch (error) {
      this.report(S('update.fetch_trouble', { reason: String(error) }));
      debugLog(`❌ 下载升级包失败: ${error}`);
      return null;
    } finally {
      stopListening();
      this.downloading = false;
    }
  }

  /** True once the installer has started. */
  async executeUpdate(path: string): Promise<boolean> {
    try {
      if (!(await isInstallable(path))) {
        this.report(S('update.unknown_kind', { system: (await platform.device.information()).system, kind: packageKind(path) }));
        return false;
      }
      this.report(S('update.tap_package'));
      await platform.device.installPackage(path);
      return true;
    } catch (error) {
      this.report(S('update.trouble', { reason: String(error) }));
      debugLog(`❌ 执行升级失败: ${error}`);
      return false;
    }
  }

  report(status: string): void {
    this.status = status;
    console.log(`📦 升级: ${status}`);
  }
}

/** Whether this machine has an installer for the package. */
export async function canInstall({ latestVersion, downloadUrl }: UpdateInfo): Promise<boolean> {
  try {
    return await isInstallable(packageName(latestVersion, downloadUrl));
  } catch {
    return false;
  }
}

const isInstallable = async (path: string): Promise<boolean> => (await platform.device.installable()).some((ending) => path.endsWith(ending));

const packageKind = (path: string): string => /\.(so|exe|apk)$/.exec(path)?.[1] ?? 'zip';

const mebibytes = (bytes: number): string => (bytes / 1024 / 1024).toFixed(1);

/** Version and address come from outside: only harmless characters of them become a file name. */
function packageName(version: string, url: string): string {
  const extension = /\.[\w-]+$/.exec(new URL(url).pathname)?.[0].toLowerCase() ?? '.zip';
  return `update_${version.replace(/[^\w.-]/g, '')}${extension}`;
}

/** Follows redirects itself, so that none of them leads off the encrypted road. */
async function download(address: string, path: string): Promise<void> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= redirectsAllowed; redirects += 1) {
    if (!isPrivateLine(url)) throw new Error(`升级包地址不是 HTTPS: ${url.origin}`);
    const answer = await platform.http.request({
      method: 'GET',
      url: url.href,
      id: downloadId,
      saveTo: path,
      redirects: 0,
      timeouts: { connect: 30_000, receive: 600_000 },
    });
    const next = redirectOf(answer);
    if (!next) return;
    url = new URL(next, url);
  }
  throw new Error('重定向次数过多');
}

function redirectOf({ status, headers }: HttpResponse): string | null {
  if (status >= 200 && status < 300) return null;
  const location = headers['location'];
  if (status < 300 || status >= 400 || !location) throw new Error(`HTTP ${status}`);
  return location;
}
