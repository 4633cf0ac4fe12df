import { makeAutoObservable, observableRef, runInAction } from 'mobx';

/** Where the rows come from: most often a query with LIMIT and OFFSET, and one that counts. */
export interface RowSource<Row> {
  count: () => Promise<number>;
  load: (offset: number, limit: number) => Promise<readonly Row[]>;
}

const pageSize = 100;
/** So many pages stay; the ones that were seen last. */
const keptPages = 20;

/**
 * A list that is too long to be held whole: of 200,000 orders only what is on screen is fetched. A `VirtualTable`
 * takes it in the place of an array.
 *
 *     const [orders] = useState(() => new PagedRows({ count: () => service.countOrders(filter), load: (offset, limit) => service.orders(filter, offset, limit) }));
 *     useEffect(() => void orders.reload(), [orders]);
 */
export class PagedRows<Row> {
  length = 0;
  state: 'loading' | 'ready' | 'failed' = 'loading';
  error: unknown = null;
  private pages: ReadonlyMap<number, readonly Row[]> = new Map();
  private wanted: readonly number[] = [];
  private isFetching = false;
  /** Answers to questions from before the last reload are dropped. */
  private generation = 0;

  constructor(private source: RowSource<Row>) {
    makeAutoObservable<this, 'source' | 'pages' | 'wanted' | 'isFetching' | 'generation'>(
      this,
      { error: observableRef, pages: observableRef, source: false, wanted: false, isFetching: false, generation: false, at: false },
      { deep: false, autoBind: true },
    );
  }

  /** Undefined while the row is on its way. */
  at(index: number): Row | undefined {
    return this.pages.get(Math.floor(index / pageSize))?.[index % pageSize];
  }

  /** Counts and fetches anew, from another source where one is given. What is shown stays until the answer is there. */
  async reload(source: RowSource<Row> = this.source): Promise<void> {
    const isOther = source !== this.source;
    this.source = source;
    const generation = ++this.generation;
    if (isOther || this.state === 'failed') this.state = 'loading';
    const pages = isOther || !this.wanted.length ? [0] : this.wanted;
    try {
      const [length, ...rows] = await Promise.all([source.count(), ...pages.map((page) => source.load(page * pageSize, pageSize))]);
      if (generation !== this.generation) return;
      runInAction(() => {
        this.length = length;
        this.pages = new Map(pages.map((page, index) => [page, rows[index]!]));
        this.state = 'ready';
      });
      // Who looks elsewhere by now has not been answered yet.
      void this.fetchMissing();
    } catch (error) {
      if (generation === this.generation) this.fail(error);
    }
  }

  /** Told by the table which rows are in sight. */
  show(first: number, last: number): void {
    this.wanted = Array.from({ length: Math.floor(last / pageSize) - Math.floor(first / pageSize) + 1 }, (_, index) => Math.floor(first / pageSize) + index);
    void this.fetchMissing();
  }

  /** One after another, and always what is wanted by then: pages that a finger has flown past are never asked for. */
  private async fetchMissing(): Promise<void> {
    if (this.isFetching) return;
    this.isFetching = true;
    for (;;) {
      const page = this.wanted.find((page) => !this.pages.has(page));
      if (page === undefined || this.state !== 'ready') break;
      const { generation } = this;
      try {
        const rows = await this.source.load(page * pageSize, pageSize);
        if (generation === this.generation) this.keep(page, rows);
      } catch (error) {
        if (generation === this.generation) this.fail(error);
      }
    }
    this.isFetching = false;
  }

  private keep(page: number, rows: readonly Row[]): void {
    const kept = [...this.pages].filter(([other]) => other !== page).slice(1 - keptPages);
    this.pages = new Map([...kept, [page, rows]]);
  }

  private fail(error: unknown): void {
    this.error = error;
    this.state = 'failed';
  }
}
