import { database } from '../../database/database-helper';
import { later } from '../shell/later';
import { runStep } from '../shell/steps';
import type { AfterLoginStep } from './after-login';

/** Nobody waits longer for a part that does not end. */
const endWithin = 3000;

/** Takes the steps of a session, and ends with it what they have begun. */
export class SessionSteps {
  /** Whether a session has them under way. */
  isOn = false;
  private session = new AbortController();
  private readonly timers: ReturnType<typeof setTimeout>[] = [];
  private readonly begun = new Set<AfterLoginStep>();

  begin({ offline }: { offline: boolean }): void {
    this.dispose();
    this.isOn = true;
    this.session = new AbortController();
    this.schedule((step) => !offline || step.offline !== false);
  }

  /** The server has let in, after all, whoever had to begin without it. */
  goOnline(): void {
    if (this.isOn) this.schedule((step) => step.offline !== true);
    else this.begin({ offline: false });
  }

  async end(): Promise<void> {
    this.dispose();
    this.isOn = false;
    const begun = [...this.begun];
    this.begun.clear();
    for (const { name, end } of begun) if (end) await runStep({ run: end, timeout: endWithin, failure: `⚠️ 会话结束步骤失败: ${name}` });
  }

  /** What goes on for one merchant ends before another's file is opened: nothing of theirs may reach it. */
  async endUnlessFor(merchantId: string): Promise<void> {
    if (database().currentMerchantIdStr !== merchantId) await this.end();
  }

  dispose(): void {
    this.session.abort();
    this.timers.splice(0).forEach(clearTimeout);
  }

  private schedule(isDue: (step: AfterLoginStep) => boolean): void {
    const { signal } = this.session;
    void runStep({
      failure: '❌ 登录后步骤未能开始',
      run: async () => {
        const { afterLoginSteps } = await later.afterLogin();
        if (signal.aborted) return;
        for (const step of afterLoginSteps.filter(isDue)) this.timers.push(setTimeout(() => this.take(step), step.delay));
      },
    });
  }

  private take(step: AfterLoginStep): void {
    this.begun.add(step);
    void runStep({ run: step.run, failure: `⚠️ 登录后步骤失败（不影响使用）: ${step.name}` });
  }
}
