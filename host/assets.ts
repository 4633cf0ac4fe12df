/*
 * Reads assets from one folder, as text or as bytes, once the path is known to lie inside it.
 */
import { readFile } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import type { AssetsPlatform } from '../src/platform/assets';
import { HostError } from './host-error';

export class AssetsHost implements AssetsPlatform {
  constructor(private readonly folder: string) {}

  text(path: string): Promise<string> {
    return readFile(this.resolve(path), 'utf8');
  }

  async bytes(path: string): Promise<Uint8Array> {
    return readFile(this.resolve(path));
  }

  private resolve(path: string): string {
    const target = resolve(this.folder, path);
    // The separator matters: with the folder /a/assets, the path ../assets-2/x becomes
    // /a/assets-2/x, which begins with the folder's name but lies outside it.
    if (!target.startsWith(resolve(this.folder) + sep)) throw new HostError('BAD_PATH', `not an asset: ${path}`);
    return target;
  }
}
