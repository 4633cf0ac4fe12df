/** As the records hold times: 2026-03-01 14:05:09, by this machine's clock. */
export const localTime = (date = new Date()): string =>
  new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 19).replace('T', ' ');
