const together = 8;

/** What a server answers for each of these, in their order: eight at a time, since one after another takes long, and all at once is too much for it. */
export async function askForEach<Item, Answer>(items: readonly Item[], ask: (item: Item) => Promise<Answer>): Promise<Answer[]> {
  const answers: Answer[] = [];
  for (let start = 0; start < items.length; start += together) answers.push(...(await Promise.all(items.slice(start, start + together).map(ask))));
  return answers;
}
