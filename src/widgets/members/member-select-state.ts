/*
 * Holds the text typed to find a member, the members found and the selected row. Typing starts a
 * timer that leads to searchNow, which may also be called directly to skip the wait. Each new
 * text, search or dispose raises the question number, and an answer is shown only while its number
 * is still the newest.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import type { Member } from '../../models/member';
import { findMembers } from '../../services/members/find-members';
import { MessageBar } from '../shell/message-bar';

const searchAfter = 350;
const fewestCharacters = 4;

/** What was typed to find a member, and who was found by it. */
export class MemberSelectState {
  text = '';
  results: readonly Member[] = [];
  /**
   * -1 stands for no row, which is so whenever the results are empty.
   */
  selected = -1;
  isSearching = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** An answer to anything but the newest question is dropped. */
  private question = 0;

  constructor() {
    makeAutoObservable<this, 'timer' | 'question'>(this, { timer: false, question: false }, { deep: false, autoBind: true });
  }

  type(text: string): void {
    this.text = text;
    // Raised at once, not when the timer fires, so that an answer to the former text cannot appear
    // during the wait.
    this.question += 1;
    clearTimeout(this.timer);
    this.isSearching = text.trim().length >= fewestCharacters;
    if (this.isSearching) this.timer = setTimeout(() => void this.searchNow(), searchAfter);
    else this.show([]);
  }

  async searchNow(): Promise<void> {
    clearTimeout(this.timer);
    const text = this.text.trim();
    if (text.length < fewestCharacters) return;
    this.isSearching = true;
    const question = ++this.question;
    const { members, fromServer } = await findMembers(text);
    // Checked before the warning too: an outdated answer changes nothing and reports nothing.
    if (question !== this.question) return;
    if (!fromServer) MessageBar.show('网络异常，显示本地缓存会员', { kind: 'warning', seconds: 2 });
    // Code after an await runs outside the MobX action, so these writes need one of their own.
    runInAction(() => {
      this.isSearching = false;
      this.show(members);
    });
  }

  /**
   * Wraps at both ends: with three results, up from 0 gives 2 and down from 2 gives 0.
   */
  move(by: 1 | -1): void {
    const { length } = this.results;
    if (length) this.selected = by > 0 ? (this.selected + 1) % length : this.selected <= 0 ? length - 1 : this.selected - 1;
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.question += 1;
  }

  private show(members: readonly Member[]): void {
    this.results = members;
    this.selected = members.length ? 0 : -1;
  }
}
