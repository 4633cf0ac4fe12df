/** Work for one address is done in the order in which it was asked for; different addresses wait for nobody. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<Result>(address: string, work: () => Promise<Result>): Promise<Result> {
    const turn = (this.last.get(address) ?? Promise.resolve()).then(work);
    this.last.set(
      address,
      turn.catch(() => undefined),
    );
    return turn;
  }
}
