/** Local date and time as ISO text without a zone, the way the till stores its times: 2026-03-01T14:05:09.250. */
export function localTimeText(time = new Date()): string {
  return new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString().slice(0, -1);
}

/** The same by Beijing's clock, which payment companies go by: the till's own can be set to another, as in Xinjiang. */
export const beijingTimeText = (time = new Date()): string => new Date(time.getTime() + 8 * 3_600_000).toISOString().slice(0, -1);

/** The local day: 2026-03-01. */
export const localDateText = (time = new Date()): string => localTimeText(time).slice(0, 10);

/** Whole seconds since 1970, the till's other way to store a time. */
export const epochSeconds = (time = new Date()): number => Math.floor(time.getTime() / 1000);
