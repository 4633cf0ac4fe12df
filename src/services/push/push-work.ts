import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { SyncRun } from '../sync/sync-run';
import { SoonSync } from './soon-sync';

/** What the server tells is worked on in the order in which it came, and reaches only the merchant whose file was open then. */
export class PushWork {
  private run: SyncRun | null = null;
  private readonly turns = new Turns();

  /** What fails comes with everything else, a little later. */
  add(name: string, work: (run: SyncRun) => unknown): void {
    if (!this.run?.isLive) this.run = SyncRun.forCurrentMerchant();
    const { run } = this;
    if (!run) return debugLog(`⚠️ [推送] ${name}: 商户ID为空`);
    const begun = run.isLive ? undefined : run.begin();
    begun?.catch(() => undefined);
    void this.turns.take(async () => {
      try {
        await begun;
        run.check();
        await work(run);
      } catch (error) {
        if (!run.isLive) return;
        debugLog(`⚠️ [推送] ${name}: ${errorText(error)}`);
        shared(SoonSync).ask({ refreshesMembers: true });
      }
    });
  }
}
