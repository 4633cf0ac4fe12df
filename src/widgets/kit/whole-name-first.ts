/** What Enter takes of a search: a name that was typed in full comes before those that only hold it. `searched` is in small letters. */
export function wholeNameFirst<Item>(found: readonly Item[], searched: string, nameOf: (item: Item) => string): Item[] {
  const isWhole = (item: Item): boolean => nameOf(item).toLowerCase() === searched;
  return found.toSorted((one, other) => Number(isWhole(other)) - Number(isWhole(one)));
}
