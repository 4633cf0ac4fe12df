import { makeAutoObservable, observableRef, runInAction, when } from 'mobx';
import { currentId } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { membersOnServer } from '../../../services/members/find-members';
import { getMemberById } from '../../../services/members/member-lookups';
import { refreshMembersFromCloud } from '../../../services/members/server-member';
import { SoonSync } from '../../../services/push/soon-sync';
import { customersOf, type DebtTotals, readDebtTotals } from '../../../services/statistics/wholesale-customers';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { Latest } from '../../../widgets/kit/latest';
import { PagedRows } from '../../../widgets/kit/paged-rows';
import { followTables } from '../../../widgets/kit/use-stored';
import { MessageBar } from '../../../widgets/shell/messages/message-bar';

/** The customers of a trader, as the till knows them, and the one whose account is open. */
export class CustomersState {
  search = '';
  owesOnly = false;
  selected: Member | null = null;
  /** Whether something was searched for since the last account was opened. */
  isSearching = false;
  readonly rows = new PagedRows(customersOf({ search: '', owesOnly: false }));
  readonly totals = new Latest<DebtTotals>(true);
  /** Whoever was found on the server may not be here yet. */
  private isStored = false;

  constructor() {
    makeAutoObservable<this, 'isStored'>(this, { selected: observableRef, rows: false, totals: false, isStored: false }, { deep: false, autoBind: true });
  }

  /** For as long as they are on screen: money that moves anywhere is followed. */
  attach(): () => void {
    void this.reload();
    if (shared(NetworkManager).isOnline) shared(SoonSync).catchUp();
    let isShown = true;
    void membersOnServer('', 1).then((found) => {
      if (isShown && !found) MessageBar.show(S('traders.from_this_till'), { kind: 'warning', seconds: 2 });
    });
    const stop = followTables(['members', 'member_levels'], this.reload);
    return () => {
      isShown = false;
      stop();
      this.totals.dispose();
    };
  }

  searchFor(text: string): void {
    this.search = text;
    this.isSearching = text.trim() !== '';
    this.filter();
  }

  /** Whom Enter takes. */
  get match(): Member | null {
    return (this.isSearching && this.rows.at(0)) || null;
  }

  /** Opens the account of the match, and of nobody where there is none. */
  async openFirst(): Promise<void> {
    const { search } = this;
    // Until then those stand in the list who were found before.
    await when(() => this.rows.state !== 'loading');
    if (this.isSearching && search === this.search) this.select(this.rows.state === 'ready' ? this.match : null);
  }

  showOwing(owesOnly: boolean): void {
    this.owesOnly = owesOnly;
    this.filter();
  }

  select(member: Member | null): void {
    this.selected = member;
    this.isSearching = false;
    this.isStored = false;
    if (member?.memberNo) void refreshMembersFromCloud(member.memberNo);
  }

  private filter(): void {
    void this.rows.reload(customersOf(this));
  }

  private async reload(): Promise<void> {
    void this.rows.reload();
    void this.totals.ask(readDebtTotals);
    const { selected } = this;
    if (selected?.id == null) return;
    const now = await getMemberById(currentId('members', selected.id));
    // Another account may have been opened meanwhile; whoever was deleted has none any more.
    if (this.selected !== selected || (!now && !this.isStored)) return;
    this.isStored = now !== null;
    runInAction(() => (this.selected = now));
  }
}
