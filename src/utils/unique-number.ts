/** The time, and a number of chance behind it: several tills can make one in the same millisecond. */
export function uniqueNumber(prefix: string): string {
  const [chance] = crypto.getRandomValues(new Uint32Array(1));
  return `${prefix}${Date.now()}${String(chance).padStart(10, '0')}`;
}
