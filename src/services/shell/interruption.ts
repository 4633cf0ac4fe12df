import { action, makeAutoObservable } from 'mobx';

/** What keeps the till busy, the gravest first: an order is being stored, money moves, a sale is open. */
const occupations = ['storing', 'paying', 'selling'] as const;

export type Occupation = (typeof occupations)[number];

/** Given anew each time; it reads observables, so that whoever waits for the till is told of a change. */
type Answer = () => Occupation | null;

/**
 * "May the till be interrupted?" Whoever can keep it busy registers an answer; whoever would cover, close or leave it
 * asks here: an update, a prompt that nobody called for, the end of the program, a logout.
 */
export class Interruption {
  private answers: readonly Answer[] = [];

  constructor() {
    // A service registers when it is first asked for, which a view may do while it is drawn.
    makeAutoObservable(this, { register: action }, { deep: false, autoBind: true });
  }

  /** The gravest that keeps the till busy now; null when something may open that nobody called for. */
  get occupation(): Occupation | null {
    const given = new Set(this.answers.map((answer) => answer()));
    return occupations.find((occupation) => given.has(occupation)) ?? null;
  }

  /** Whether the program may end, or its user leave: an open sale is stored and comes back, money on its way must arrive first. */
  get mayEnd(): boolean {
    return this.occupation === null || this.occupation === 'selling';
  }

  /** Returns how to take the answer back. */
  register(answer: Answer): () => void {
    this.answers = [...this.answers, answer];
    return () => this.withdraw(answer);
  }

  /** Keeps the till busy until the work has ended, however it ends. */
  async during<T>(occupation: Occupation, work: () => Promise<T>): Promise<T> {
    const end = this.register(() => occupation);
    try {
      return await work();
    } finally {
      end();
    }
  }

  private withdraw(answer: Answer): void {
    this.answers = this.answers.filter((other) => other !== answer);
  }
}
