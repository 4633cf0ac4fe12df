const patience = 3000;

const turns = new Map<string, Promise<unknown>>();

/** One piece of work on a card after another. Null where the one before did not end in time: then nothing is done. */
export async function inTurn<T>(cardNo: string, work: () => Promise<T>): Promise<T | null> {
  let givenUp = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waiting = new Promise<null>((resolve) => {
    timer = setTimeout(() => {
      givenUp = true;
      resolve(null);
    }, patience);
  });
  // The work itself is wrapped, so that only its turn is waited for here.
  const begun = Promise.resolve(turns.get(cardNo)).then(() => (givenUp ? null : { ended: work() }));
  const turn = begun.then((running) => running?.ended).catch(() => undefined);
  turns.set(cardNo, turn);
  void turn.then(() => turns.get(cardNo) === turn && turns.delete(cardNo));
  const running = await Promise.race([begun, waiting]);
  clearTimeout(timer);
  return running && running.ended;
}
