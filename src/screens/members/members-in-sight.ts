import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { membersOnServer } from '../../services/members/find-members';
import { getMemberFaces, membersWhere, readMembers } from '../../services/members/member-lookups';
import { MemberService } from '../../services/members/member-service';
import { refreshCard } from '../../services/members/server-member';
import { MemberLevelService } from '../../services/members/terms/member-level-service';
import { askForEach } from '../../utils/ask-for-each';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { ListPage, type PageAnswer, type PageQuestion } from '../../widgets/kit/list-page';
import { followTables } from '../../widgets/kit/use-stored';

export interface ListedMember extends Member {
  /** Their picture: an address, or a file of the till; empty without one. */
  face: string;
}

interface Filter {
  /** What a search has found; null while all members are listed. */
  found: readonly Member[] | null;
}

const pageSize = 20;

async function read({ filter: { found }, page, size }: PageQuestion<Filter>): Promise<PageAnswer<ListedMember>> {
  const { members, totalCount } = found ? { members: found.slice((page - 1) * size, page * size), totalCount: found.length } : await readMembers(page, size);
  const faces = await getMemberFaces(members);
  return { rows: members.map((member) => ({ ...member, face: faces.get(member.id ?? 0) ?? '' })), total: totalCount };
}

/** What the pages of members list: the active ones, the newest first, or what the server has found of all. */
export class MembersInSight {
  readonly list = new ListPage(read, { found: null } as Filter, pageSize);
  /** What is searched for next. */
  text = '';
  isSearching = false;
  isRefreshing = false;
  private searches = 0;
  /** To come back to from a search. */
  private pageOfAll = 1;

  constructor() {
    makeAutoObservable<this, 'searches' | 'pageOfAll'>(this, { list: observableRef, searches: false, pageOfAll: false }, { deep: false, autoBind: true });
    // The first page is read while the rest is drawn.
    void this.list.reload();
  }

  type(text: string): void {
    this.text = text;
  }

  /** Without a word, all members are listed again. */
  async search(text = this.text): Promise<void> {
    const words = text.trim();
    const search = ++this.searches;
    this.text = '';
    this.isSearching = words !== '';
    if (!words) return this.showAll();
    const found = await askServer(words).catch(() => null);
    if (search !== this.searches) return;
    runInAction(() => (this.isSearching = false));
    if (found?.length) return this.show(found);
    if (found) return tillMessages.center(S('member_management.search_nothing'), 'orange');
    tillMessages.center(S('member_management.search_failed'), 'red');
    // To be tried again; what has been typed since is newer.
    if (!this.text) this.type(text);
  }

  showAll(): Promise<void> {
    const page = this.list.filter.found ? this.pageOfAll : this.list.page;
    this.list.filter = { found: null };
    return this.list.turnTo(page);
  }

  /** Brings money and points of whoever is in sight up to what the server knows. The first question that gets no answer is the last. */
  async refresh(): Promise<void> {
    if (this.isRefreshing) return;
    this.isRefreshing = true;
    const cards = this.list.rows.flatMap(({ memberNo }) => memberNo?.trim() || []);
    await askForEach(cards, refreshCard).catch((error: unknown) => tillMessages.center(S('settings.refresh_failed', { error: errorText(error) }), 'red'));
    runInAction(() => (this.isRefreshing = false));
    await this.list.reload();
  }

  /** Keeps up with the till's own copies while the page is in sight; answers how to end it. */
  follow(): () => void {
    if (!this.list.isLoading) void this.list.reload();
    return followTables(['members', 'member_levels', 'member_faces'], () => {
      // What a search has found is the server's.
      if (!this.list.filter.found) void this.list.reload();
    });
  }

  /** Keeps up what a search has found, also while another page is in sight; answers how to end it. */
  attach(): () => void {
    const stop = reaction(
      () => shared(MemberService).changes,
      () => void this.followSearch(shared(MemberService).changedCardNo),
    );
    return () => {
      stop();
      this.searches += 1;
      this.list.dispose();
    };
  }

  private show(found: readonly Member[]): Promise<void> {
    if (!this.list.filter.found) this.pageOfAll = this.list.page;
    return this.list.ask({ found });
  }

  /** A change of one card changes its row; after any other, members may have come or gone. */
  private async followSearch(cardNo: string | null): Promise<void> {
    if (!this.list.filter.found) return;
    if (!cardNo) return this.showAll();
    // The server finds disabled ones too.
    const [now] = await membersWhere('member_no = ?', [cardNo], 0, 1).catch(() => []);
    const { found } = this.list.filter;
    if (!now || !found) return;
    this.list.filter = { found: found.map((member) => (member.memberNo === cardNo ? now : member)) };
    await this.list.reload();
  }
}

/** The server names a member's level by its number alone. Throws where it does not answer. */
async function askServer(text: string): Promise<Member[]> {
  const [members, levels] = await Promise.all([membersOnServer(text), shared(MemberLevelService).getMemberLevels()]);
  if (!members) throw new Error(S('member_management.search_failed'));
  return members.map((member) => ({ ...member, levelName: member.levelName ?? levels.find(({ id }) => id === member.levelId)?.levelName ?? null }));
}
