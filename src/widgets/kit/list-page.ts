import { makeAutoObservable, observableRef } from 'mobx';
import { Latest } from './latest';

export interface PageQuestion<Filter> {
  filter: Filter;
  /** Counted from 1. */
  page: number;
  size: number;
}

export interface PageAnswer<Row> {
  rows: readonly Row[];
  /** Of all pages. */
  total: number;
}

/**
 * A page of a list, wherever it comes from: the database, the server, or memory. What was ticked stays so over pages and
 * filters, and the last answer stays in sight until there is another.
 *
 *     const [list] = useState(() => new ListPage(readSuppliers, { text: '' }));
 *     usePageShown(() => void list.reload());
 */
export class ListPage<Row extends { id: number | null }, Filter> {
  page = 1;
  ticked: ReadonlyMap<number, Row> = new Map();
  /** How often another page, or something else, was asked for. */
  private turns = 0;
  private readonly latest = new Latest<PageAnswer<Row> & { question: PageQuestion<Filter>; turn: number }>(true);

  constructor(
    private readonly read: (question: PageQuestion<Filter>) => PageAnswer<Row> | Promise<PageAnswer<Row>>,
    public filter: Filter,
    public size = 10,
    /** Of a server, which takes its time: the rows of another page or search go at once, before one of them is taken for a new one. */
    private readonly isDistant = false,
  ) {
    makeAutoObservable<this, 'latest' | 'read' | 'isDistant'>(this, { ticked: observableRef, filter: observableRef, latest: false, read: false, isDistant: false }, { deep: false, autoBind: true });
  }

  get rows(): readonly Row[] {
    return this.isOutdated ? [] : this.latest.answer!.rows;
  }

  get total(): number {
    return this.latest.answer?.total ?? 0;
  }

  /** Another number with each page and search that is shown; the same while one is read again. */
  get turn(): number {
    return this.latest.answer?.turn ?? 0;
  }

  get pageCount(): number {
    return Math.max(1, Math.ceil(this.total / this.size));
  }

  /** Before the first answer; most later ones take the place of the last without a word. */
  get isLoading(): boolean {
    return this.latest.isLoading && this.isOutdated;
  }

  get error(): unknown {
    return this.latest.error;
  }

  /** Back to the first page, with another filter. */
  ask(changes: Partial<Filter>): Promise<void> {
    this.filter = { ...this.filter, ...changes };
    return this.turnTo(1);
  }

  turnTo(page: number): Promise<void> {
    this.page = page;
    this.turns += 1;
    return this.reload();
  }

  resize(size: number): Promise<void> {
    this.size = size;
    return this.turnTo(1);
  }

  async reload(): Promise<void> {
    const { filter, page, size, turns: turn } = this;
    const question = { filter, page, size };
    await this.latest.ask(() => {
      const given = this.read(question);
      return given instanceof Promise ? given.then((answer) => ({ ...answer, question, turn })) : { ...given, question, turn };
    });
    // The last rows of the last page may be gone by now.
    if (this.page === page && page > this.pageCount) await this.turnTo(this.pageCount);
  }

  isTicked({ id }: Row): boolean {
    return id !== null && this.ticked.has(id);
  }

  get isPageTicked(): boolean {
    return this.rows.length > 0 && this.rows.every(this.isTicked);
  }

  tick(rows: readonly Row[], isTicked: boolean): void {
    const ticked = new Map(this.ticked);
    for (const row of rows) {
      if (row.id === null) continue;
      if (isTicked) ticked.set(row.id, row);
      else ticked.delete(row.id);
    }
    this.ticked = ticked;
  }

  untickAll(): void {
    this.ticked = new Map();
  }

  dispose(): void {
    this.latest.dispose();
  }

  private get isOutdated(): boolean {
    const { question } = this.latest.answer ?? {};
    return !question || (this.isDistant && !(question.page === this.page && question.filter === this.filter && question.size === this.size));
  }
}
