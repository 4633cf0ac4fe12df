import { makeAutoObservable } from 'mobx';

/** The payments that are under way: nothing that would end or cover the till may begin before the last of them has ended. */
export class RunningPayments {
  count = 0;

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  get any(): boolean {
    return this.count > 0;
  }

  /** Counts a payment until the work that it is given ends, however it ends. */
  async during<T>(payment: () => Promise<T>): Promise<T> {
    this.count += 1;
    try {
      return await payment();
    } finally {
      this.count -= 1;
    }
  }
}
