/*
 * Keeps what the settings page for group buying shows, and carries out its commands. load reads
 * the bind status first and lets that decide what else is asked: the solution where the platform
 * is ready, and the figures, unmapped goods and records where the shop is bound as well. Getting a
 * link starts a timer that asks for the bind status until the shop is bound, the link is dropped
 * or the checks run out. A command ends with a new load, so the state follows the server. The
 * owner has to call dispose, or the timer goes on.
 */
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { integer, text } from '../../models/read-json';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, objectsOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { Latest } from '../kit/latest';
import { MessageBar } from '../shell/messages/message-bar';

const checkEvery = 5000;
/**
 * 60 checks, one each 5000 ms, make 300 seconds: a link is watched for five minutes.
 */
const checks = 60;

/** The shop's connection to the platform, as the server has it. What cannot be read anew stays in sight. */
export class GroupBuyingState {
  readonly info = new Latest<JsonObject>(true);
  readonly solution = new Latest<JsonObject>(true);
  readonly stats = new Latest<JsonObject>(true);
  readonly unmapped = new Latest<JsonObject[]>(true);
  readonly recordPage = new Latest<JsonObject>(true);
  /**
   * The records of the pages read so far, put together. recordPage holds just the answer to the
   * latest question.
   */
  records: readonly JsonObject[] = [];
  /** Where the merchant agrees. */
  link = '';
  checksLeft = 0;
  isSaving = false;
  /**
   * The last page that was taken into records; loadRecords goes on from the one after it.
   */
  private page = 1;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    // Answers are replaced whole, so they are observed by reference and not in depth. autoBind
    // lets methods be handed over as callbacks without losing this.
    makeAutoObservable<this, 'page' | 'timer'>(this, { records: observableRef, page: false, timer: false }, { deep: false, autoBind: true });
  }

  async load(): Promise<void> {
    const service = shared(DouyinVerifyService);
    await this.info.ask(() => service.readBindStatus());
    if (!this.info.answer?.platform_ready) return;
    void this.solution.ask(() => service.read('getSolutionInfo'));
    if (!this.info.answer.bound) return;
    // A bound shop has no more use for the link, so the timer stops here too when check is what
    // called load.
    this.stopChecking();
    void this.loadStats();
    void this.loadUnmapped();
    void this.loadRecords(1);
  }

  loadStats(): Promise<void> {
    return this.stats.ask(() => shared(DouyinVerifyService).read('getTodayStats'));
  }

  loadUnmapped(): Promise<void> {
    return this.unmapped.ask(() => shared(DouyinVerifyService).readList('getUnmappedSkus'));
  }

  /**
   * The server's total counts pages not read yet. Without it the number of records at hand has to
   * do.
   */
  get recordCount(): number {
    return integer(objectOf(this.recordPage.answer?.pagination)?.total) ?? this.records.length;
  }

  async loadRecords(page = this.page + 1): Promise<void> {
    await this.recordPage.ask(() => shared(DouyinVerifyService).read('getRecords', { page, page_size: 20 }));
    // After a failure the page number stays, so the next call asks for the same page again. If a
    // question is still running, the answer is not ready to be taken in.
    if (this.recordPage.error || this.recordPage.isLoading) return;
    const added = objectsOf(this.recordPage.answer?.list);
    runInAction(() => {
      this.page = page;
      // Page 1 starts the list afresh, later pages are appended. If one new record came in after
      // page 1 was read, the 20th moves to the head of page 2 and is dropped there by its id.
      const known = page === 1 ? [] : this.records;
      // One that was redeemed meanwhile has moved the others on.
      this.records = [...known, ...added.filter(({ id }) => !known.some((record) => record.id === id))];
    });
  }

  /** Has the server do something, and tells how it ended: in its own words, where there are none for it. */
  async command(action: string, body: JsonObject = {}, { done = '', failed = S('common.operation_failed') } = {}): Promise<boolean> {
    // A second command while one runs is turned away with false, not queued.
    if (this.isSaving) return false;
    this.isSaving = true;
    const { verdict, message } = await shared(DouyinVerifyService).command(action, body);
    const isDone = verdict === 'accepted';
    // On success the caller's text comes before the server's; on failure the server's reason comes
    // first.
    MessageBar.show(isDone ? done || message || S('common.settings_saved') : message || failed, { kind: isDone ? 'success' : 'error' });
    runInAction(() => (this.isSaving = false));
    await this.load();
    return isDone;
  }

  async chooseBusiness(key: string): Promise<void> {
    const { solution_key, source } = this.solution.answer ?? {};
    // The same key is sent all the same where its source is not an override, since that makes it
    // the shop's own choice.
    if (solution_key === key && source === 'override') return;
    // The link was for the former one.
    if (await this.command('setSolution', { solution_key: key })) this.stopChecking();
  }

  async getLink(): Promise<void> {
    try {
      const { auth_url } = await shared(DouyinVerifyService).read('getAuthUrl');
      this.startChecking(text(auth_url) ?? '');
    } catch (error) {
      MessageBar.show(errorText(error) || S('group_buying.link_failed'), { kind: 'error' });
    }
  }

  async test(): Promise<void> {
    MessageBar.show(S('group_buying.testing'));
    // null stands for success and a string for the fault, so a failure without any text is still
    // told as one.
    const fault = await shared(DouyinVerifyService).read('testConnect').then(() => null, errorText);
    MessageBar.show(fault === null ? S('group_buying.test_passed') : fault || S('group_buying.test_failed'), { kind: fault === null ? 'success' : 'error' });
  }

  dispose(): void {
    this.stopChecking();
    for (const latest of [this.info, this.solution, this.stats, this.unmapped, this.recordPage]) latest.dispose();
  }

  private startChecking(link: string): void {
    // Comes first because it empties the link and the count that are set next, and so that two
    // timers cannot run at once.
    this.stopChecking();
    Object.assign(this, { link, checksLeft: checks });
    this.timer = setInterval(() => void this.check(), checkEvery);
  }

  private stopChecking(): void {
    clearInterval(this.timer);
    Object.assign(this, { link: '', checksLeft: 0 });
  }

  private async check(): Promise<void> {
    // The tick after the last check ends the timer. The link stays in sight.
    if (this.checksLeft <= 0) return clearInterval(this.timer);
    this.checksLeft -= 1;
    const info = await shared(DouyinVerifyService).refreshBindStatus();
    // The link is looked at after the wait: if checking was stopped meanwhile it is empty, and a
    // late answer announces nothing.
    if (!info?.bound || !this.link) return;
    MessageBar.show(S('group_buying.bound_now'), { kind: 'success' });
    await this.load();
  }
}
