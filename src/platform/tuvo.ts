/**
 * The library that some terminals recognise goods with. It has a camera, a model and a store of its own, and knows goods by
 * the key that they were taught under. Whether a start has come to its end is told by the event `tuvo.onInit`.
 */
export interface TuvoPlatform {
  /** Whether the start was accepted. Throws "UNSUPPORTED" on a machine without the library. */
  initialize(settings: { openCamera: boolean }): Promise<boolean>;
  release(): Promise<void>;
  getModelVersion(): Promise<string>;
  /** Best first; of a `top` of 0 the library makes its own number. */
  recognize(settings: { top: number }): Promise<string[] | null>;
  learn(goods: { sku: string }): Promise<boolean>;
  /** Whether the list was accepted. */
  preLearn(list: { products: { sku: string; name: string }[] }): Promise<boolean>;
  getSkuList(): Promise<string[] | null>;
  delete(goods: { sku: string }): Promise<boolean>;
  clearFeature(): Promise<boolean>;
  setUsbCamera(camera: { index: number }): Promise<boolean>;
  openCamera(): Promise<boolean>;
  closeCamera(): Promise<boolean>;
  /** An encoded picture; none where the camera shows nothing. */
  snapshot(settings: { maxWidth: number; quality: number }): Promise<Uint8Array | null>;
}

export interface TuvoStart {
  /** 0 for a start that went well. */
  code: number;
  isReady: boolean;
}
