/**
 * Work is done in the order in which it was asked for, whatever became of the work before. What belongs to another place,
 * such as another device, waits for nobody here.
 */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<Result>(work: () => Promise<Result>, place = ''): Promise<Result> {
    const turn = (this.last.get(place) ?? Promise.resolve()).then(work);
    this.last.set(
      place,
      turn.catch(() => undefined),
    );
    return turn;
  }
}
