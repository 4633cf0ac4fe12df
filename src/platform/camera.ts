export interface CameraDevice {
  index: number;
  friendlyName: string;
}

/** The cameras that the machine itself knows. Those that the browser reaches are not among them. */
export interface CameraListPlatform {
  enumerateCameras(): Promise<CameraDevice[]>;
}

/** One camera at a time. */
export interface CameraPlatform {
  open(settings: { index: number; width: number; height: number }): Promise<boolean>;
  /** A JPEG picture of this moment; an empty one where there is none. */
  snapshot(settings: { maxWidth: number; quality: number }): Promise<Uint8Array>;
  close(): Promise<void>;
}
