import type { CameraDevice, CameraListPlatform, CameraPlatform } from '../src/platform/camera';

/** In milliseconds. */
const patience = 2000;

/** A camera that shows what it sees at an address, as those in a shop's network do. A machine without one lists none. */
export class NetworkCamera implements CameraListPlatform, CameraPlatform {
  constructor(private readonly address: string | undefined) {}

  async enumerateCameras(): Promise<CameraDevice[]> {
    return this.address ? [{ index: 0, friendlyName: new URL(this.address).host }] : [];
  }

  async open({ index }: { index: number }): Promise<boolean> {
    return index === 0 && this.address !== undefined;
  }

  async snapshot(): Promise<Uint8Array> {
    if (!this.address) return new Uint8Array();
    const answer = await fetch(this.address, { signal: AbortSignal.timeout(patience) });
    return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : new Uint8Array();
  }

  async close(): Promise<void> {}
}
