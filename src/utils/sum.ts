/** Of numbers, or of what each entry counts for. */
export function sum(values: Iterable<number>): number;
export function sum<Entry>(values: Iterable<Entry>, count: (entry: Entry) => number): number;
export function sum<Entry>(values: Iterable<Entry>, count: (entry: Entry) => number = Number): number {
  let total = 0;
  for (const entry of values) total += count(entry);
  return total;
}
