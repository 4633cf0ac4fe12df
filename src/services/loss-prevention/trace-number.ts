export interface LossTrace {
  barcode13: string;
  /** The station that printed the label. */
  deviceSeq: number;
}

const highest = 99_999;

export const nextCounter = (last: number): number => (last % highest) + 1;

/** A label's own number: its barcode, the station, the day of the month, and how many labels the station printed that day. */
export const traceNumber = (barcode: string, station: number, day: number, counter: number): string =>
  barcode + String(station).padStart(2, '0') + String(day).padStart(2, '0') + String(counter).padStart(5, '0');

export const parseTraceNo = (code: string): LossTrace | null => (/^\d{22}$/.test(code) ? { barcode13: code.slice(0, 13), deviceSeq: Number(code.slice(13, 15)) } : null);
