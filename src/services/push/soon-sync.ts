import { shared } from '../../utils/registry';
import { MemberService } from '../members/member-service';
import { AuthService } from '../session/auth-service';
import { later } from '../shell/later';
import { NetworkManager } from '../sync/network-manager';

/** A burst of events leads to one exchange, so long after the last. */
const quiet = 2000;
/** A line that breaks again and again must not have everything fetched each time. */
const betweenCatchUps = 60_000;

/** Has everything come down soon, where an event says only that something has changed. */
export class SoonSync {
  private asked: ReturnType<typeof setTimeout> | undefined;
  private missed: ReturnType<typeof setTimeout> | undefined;
  /** By the page's own clock: the machine's can be set. */
  private caughtUpAt = -betweenCatchUps;
  /** Whether one event of the burst concerns them. */
  private refreshesMembers = false;

  ask({ refreshesMembers = false } = {}): void {
    const merchant = shared(AuthService).currentMerchantIdStr;
    this.refreshesMembers ||= refreshesMembers;
    clearTimeout(this.asked);
    this.asked = setTimeout(() => {
      const withMembers = this.refreshesMembers;
      this.refreshesMembers = false;
      if (merchant !== null && shared(AuthService).currentMerchantIdStr === merchant) void fetchAll(withMembers);
    }, quiet);
  }

  /** After a time in which nothing could be told: what was pushed then never comes again. */
  catchUp(): void {
    this.missed ??= setTimeout(() => {
      this.missed = undefined;
      this.caughtUpAt = performance.now();
      this.ask();
    }, Math.max(0, this.caughtUpAt + betweenCatchUps - performance.now()));
  }

  dispose(): void {
    clearTimeout(this.asked);
    clearTimeout(this.missed);
  }
}

async function fetchAll(refreshesMembers: boolean): Promise<void> {
  const network = shared(NetworkManager);
  // The line can be back before anybody has noticed that the server is.
  if (!network.isOnline) await network.checkConnection();
  const { SyncManager } = await later.sync();
  await shared(SyncManager).syncDownload();
  if (refreshesMembers) shared(MemberService).notifySingleMemberChanged(null);
}
