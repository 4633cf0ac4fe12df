export interface QihuaScaleSettings {
  port: string;
  baudRate: number;
  protocol: number;
}

/** The scale that is built into some terminals, read by its maker's own program. Its readings are told by the event `qihuaScale.reading`, as they come. */
export interface QihuaScalePlatform {
  /** True when the scale is open; false also when this machine has no such program. */
  open(settings: QihuaScaleSettings): Promise<boolean>;
  close(): Promise<void>;
  zero(): Promise<void>;
  tare(): Promise<void>;
}
