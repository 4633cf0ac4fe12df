import { makeAutoObservable } from 'mobx';
import type { Member } from '../../models/member';
import { S } from '../../l10n/localization-service';
import { searchMembers } from '../../services/members/member-lookups';
import { moved } from './choice-list';

const searchAfter = 300;

/** What was typed to find a member, and who was found by it. */
export class MemberSearchState {
  text = '';
  /** Null until something was looked for. */
  results: readonly Member[] | null = null;
  selected = 0;
  isSearching = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** An answer to anything but the newest question is dropped. */
  private question = 0;

  constructor() {
    makeAutoObservable<this, 'timer' | 'question'>(this, { timer: false, question: false }, { deep: false, autoBind: true });
  }

  get status(): string {
    const { results } = this;
    if (!results) return S('keyboard.member_status');
    if (results.length) return S('keyboard.member_found', { count: results.length });
    return S(this.newPhone ? 'keyboard.member_may_create' : 'keyboard.member_not_found');
  }

  /** Whether what stands in the list belongs to what is typed. */
  isCurrent(): boolean {
    return !this.timer && !this.isSearching;
  }

  /** Nobody has this number yet. */
  get newPhone(): string | null {
    const typed = this.text.trim();
    return this.results?.length === 0 && /^\d{11}$/.test(typed) ? typed : null;
  }

  type(text: string): void {
    this.text = text;
    this.question += 1;
    clearTimeout(this.timer);
    this.timer = setTimeout(this.search, searchAfter);
  }

  search(): void {
    void this.find();
  }

  move(by: 1 | -1): void {
    this.selected = moved(this.selected, by, this.results?.length ?? 0);
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.question += 1;
  }

  private async find(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const text = this.text.trim();
    const question = ++this.question;
    this.isSearching = text !== '';
    const results = text ? await searchMembers(text) : null;
    if (question !== this.question) return;
    this.isSearching = false;
    this.results = results;
    this.selected = 0;
  }
}
