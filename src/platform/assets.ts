/** Files that ship beside the program, by their path under `assets/` ("locales/zh.json"). */
export interface AssetsPlatform {
  text(path: string): Promise<string>;
  bytes(path: string): Promise<Uint8Array>;
}
