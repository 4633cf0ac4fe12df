/** Milliseconds. Nobody types two keys so close, one after another; a scanner always does. */
export const scannerGap = 80;
/** Fingers overlap now and then; so many quick keys in a row are a scanner's. */
const fewestKeys = 3;

/** Tells a scanner from a hand, by the times at which the keys went down. The till and its dialogs share one. */
export class KeyPace {
  /** When the last key went down; a busy page learns of it later. */
  last = -Infinity;
  private quickKeys = 0;

  /** Answers whether the key came so shortly after another that both belong to a scan. */
  press({ timeStamp }: { timeStamp: number }): boolean {
    const isQuick = timeStamp - this.last < scannerGap;
    this.quickKeys = isQuick ? this.quickKeys + 1 : 0;
    this.last = timeStamp;
    return isQuick;
  }

  /** Whether the last key belongs to a scan: an Enter then only ends the code, and confirms nothing. */
  get isScanning(): boolean {
    return this.quickKeys >= fewestKeys;
  }
}
