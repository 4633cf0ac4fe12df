import type { JsonObject } from '../../utils/json';

/** What the back-end answers when it is asked for a newer version of the till. */
export interface UpdateInfo {
  hasUpdate: boolean;
  forceUpdate: boolean;
  currentVersion: string;
  latestVersion: string;
  versionName: string;
  downloadUrl: string;
  /** Bytes. */
  fileSize: number;
  /** The MD5 digest of the package, or nothing. */
  fileMd5: string;
  updateLog: string;
}

/** An announcement that the back-end publishes for devices. */
export interface Advertisement {
  id: number;
  title: string;
  content: string;
  linkUrl: string | null;
  adType: string;
}

export function updateInfo(json: JsonObject, ownVersion: string): UpdateInfo {
  return {
    hasUpdate: value(json, 'has_update', false),
    forceUpdate: value(json, 'force_update', false),
    currentVersion: value(json, 'current_version', ownVersion),
    latestVersion: value(json, 'latest_version', ''),
    versionName: value(json, 'version_name', ''),
    downloadUrl: value(json, 'download_url', ''),
    fileSize: value(json, 'file_size', 0),
    fileMd5: value(json, 'file_md5', ''),
    updateLog: value(json, 'update_log', ''),
  };
}

export function advertisement(json: JsonObject): Advertisement {
  return {
    id: value(json, 'id', 0),
    title: value(json, 'title', ''),
    content: value(json, 'content', ''),
    linkUrl: value(json, 'link_url', '') || null,
    adType: value(json, 'ad_type', 'notice'),
  };
}

export function fileSizeStr({ fileSize }: UpdateInfo): string {
  if (fileSize < 1024) return `${fileSize} B`;
  if (fileSize < 1024 * 1024) return `${(fileSize / 1024).toFixed(1)} KB`;
  return `${(fileSize / 1024 / 1024).toFixed(1)} MB`;
}

/** The value of a key, of the same type as what stands for an absent one; any other type is an error. */
function value<T extends boolean | number | string>(json: JsonObject, key: string, absent: T): T {
  const found = json[key] ?? absent;
  if (typeof found !== typeof absent) throw new TypeError(`${key}: ${typeof found}`);
  return found as T;
}
