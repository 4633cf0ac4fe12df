/**
 * What the program uses and web views before Chrome 110 lack. Loaded before everything else; the compiler's library
 * (`lib` in tsconfig.json) lets no other function of arrays, sets, maps and promises through that is newer than Chrome 100.
 */
const missing = {
  toReversed<T>(this: readonly T[]): T[] {
    // oxlint-disable-next-line unicorn/no-array-reverse -- this is what it stands for
    return [...this].reverse();
  },
  toSorted<T>(this: readonly T[], compare?: (one: T, other: T) => number): T[] {
    return [...this].sort(compare);
  },
  toSpliced<T>(this: readonly T[], ...change: [start: number, count: number, ...added: T[]]): T[] {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with<T>(this: readonly T[], index: number, value: T): T[] {
    const copy = [...this];
    const place = index < 0 ? index + copy.length : index;
    if (!(place in copy)) throw new RangeError(`no element ${index}`);
    copy[place] = value;
    return copy;
  },
};

for (const [name, value] of Object.entries(missing)) {
  // oxlint-disable-next-line no-extend-native -- as the browser itself would have it
  if (!(name in Array.prototype)) Object.defineProperty(Array.prototype, name, { value, writable: true, configurable: true });
}
