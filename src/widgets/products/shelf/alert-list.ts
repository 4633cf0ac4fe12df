import { makeAutoObservable } from 'mobx';
import { sum } from '../../../utils/sum';
import { Latest } from '../../kit/latest';

export interface AlertAnswer<Status extends string, Row> {
  /** How many there are of each state, whatever is searched for. */
  counts: Readonly<Record<Status, number>>;
  rows: readonly Row[];
}

type Read<Status extends string, Row> = (filter: Status | null, search: string) => Promise<AlertAnswer<Status, Row>>;

/** What an alert screen lists: the answer to what was asked last, however the answers come. */
export class AlertList<Status extends string, Row> {
  /** Null lists all states. */
  filter: Status | null = null;
  search = '';
  private readonly found = new Latest<AlertAnswer<Status, Row>>();

  constructor(private readonly read: Read<Status, Row>) {
    makeAutoObservable<this, 'read' | 'found'>(this, { read: false, found: false }, { deep: false, autoBind: true });
  }

  get rows(): readonly Row[] {
    return this.found.answer?.rows ?? [];
  }

  get loading(): boolean {
    return this.found.isLoading;
  }

  get error(): unknown {
    return this.found.error;
  }

  /** Of one state, or of all; null until it is known. */
  countOf(status: Status | null): number | null {
    const counts = this.found.answer?.counts;
    if (!counts) return null;
    return status ? counts[status] : sum(Object.values<number>(counts));
  }

  choose(filter: Status | null): Promise<void> {
    this.filter = filter;
    return this.load();
  }

  load(): Promise<void> {
    return this.found.ask(() => this.read(this.filter, this.search));
  }
}
