import { makeAutoObservable } from 'mobx';

export interface AlertAnswer<Status extends string, Row> {
  /** How many there are of each state, whatever is searched for. */
  counts: Readonly<Record<Status, number>>;
  rows: readonly Row[];
}

type Read<Status extends string, Row> = (filter: Status | null, search: string) => Promise<AlertAnswer<Status, Row>>;

/** What an alert screen lists: the answer to what was asked last, however the answers come. */
export class AlertList<Status extends string, Row> {
  counts: Readonly<Record<Status, number>> | null = null;
  rows: readonly Row[] = [];
  loading = true;
  /** Null lists all states. */
  filter: Status | null = null;
  search = '';
  private asked = 0;

  constructor(private readonly read: Read<Status, Row>) {
    makeAutoObservable<this, 'read' | 'asked'>(this, { read: false, asked: false }, { deep: false, autoBind: true });
  }

  get total(): number {
    return Object.values<number>(this.counts ?? {}).reduce((sum, count) => sum + count, 0);
  }

  choose(filter: Status | null): Promise<void> {
    this.filter = filter;
    return this.load();
  }

  async load(): Promise<void> {
    const number = ++this.asked;
    this.loading = true;
    const { counts, rows } = await this.read(this.filter, this.search);
    if (number !== this.asked) return;
    Object.assign(this, { counts, rows, loading: false });
  }
}
