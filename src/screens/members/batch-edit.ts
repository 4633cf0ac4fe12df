/*
 * Holds the filters and the chosen changes for a batch edit of members, and derives from them the
 * visible rows, the summary and what is missing. Ticks are not kept here but in the list passed
 * in, which is why a filter can hide a ticked member without unticking it. Applying sends every
 * ticked member, then unticks those that were changed.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { MemberLevel } from '../../models/member-level';
import { changeMembers, type MemberChanges } from '../../services/members/change-members';
import type { ListedMember, MembersInSight } from './members-in-sight';

/** What is chosen for the change of many members at once. */
export class BatchEdit {
  /** They narrow what the open page shows. */
  text = '';
  /**
   * Null lets every level through; the same holds for the status below, where 0 is a real value
   * and must not be taken for no filter.
   */
  ofLevel: number | null = null;
  ofStatus: number | null = null;
  /** What those that are ticked get. */
  changesLevel = false;
  /**
   * Kept as the whole object, since both its id and its name are sent.
   */
  level: MemberLevel | null = null;
  changesStatus = false;
  status = 1;

  constructor(private readonly list: MembersInSight['list']) {
    // Binding lets methods be taken off the object, as the tab does with set. The list is left
    // out, as it is a store of its own, and the level is tracked by reference: replacing it is
    // noticed, changes inside it are not.
    makeAutoObservable<this, 'list'>(this, { list: false, level: observableRef }, { deep: false, autoBind: true });
  }

  /**
   * One action for several fields, so observers see them change together.
   */
  set(values: Partial<Pick<this, 'text' | 'ofLevel' | 'ofStatus' | 'changesLevel' | 'level' | 'changesStatus' | 'status'>>): void {
    Object.assign(this, values);
  }

  /**
   * All filters must hold, while the words need to be found in just one of name, phone or number.
   * With level 2 and the text '138', a member of level 2 whose phone contains 138 stays, and one
   * of level 3 does not.
   */
  get rows(): readonly ListedMember[] {
    const words = this.text.trim().toLowerCase();
    const holds = (text: string | null): boolean => text?.toLowerCase().includes(words) ?? false;
    return this.list.rows.filter(
      ({ name, phone, memberNo, levelId, status }) => (this.ofLevel === null || levelId === this.ofLevel) && (this.ofStatus === null || status === this.ofStatus) && (!words || [name, phone, memberNo].some(holds)),
    );
  }

  /**
   * An empty page counts as not ticked; without the length check, every would answer true for no
   * rows.
   */
  get isPageTicked(): boolean {
    return this.rows.length > 0 && this.rows.every(this.list.isTicked);
  }

  tickPage(isTicked: boolean): void {
    this.list.tick(this.rows, isTicked);
  }

  /** What will change, in words. */
  get summary(): string[] {
    const lines: string[] = [];
    if (this.changesLevel && this.level) lines.push(`${S('member.level')} → ${this.level.levelName}`);
    if (this.changesStatus) lines.push(`${S('member_management.status')} → ${S(this.status === 1 ? 'member_management.enabled_status' : 'member_management.disabled_status')}`);
    return lines;
  }

  /** What is still to be chosen. */
  get missing(): TextKey | null {
    // The order is the order of the work: members first, then a kind of change, then the level.
    // Status needs no such check because it always has a value.
    if (!this.list.ticked.size) return 'member_batch.choose_members';
    if (!this.changesLevel && !this.changesStatus) return 'member_batch.choose_change';
    return this.changesLevel && !this.level ? 'member_batch.choose_level' : null;
  }

  /** Changes all that are ticked, on whatever page. Those that fail stay so, and with them what was chosen. */
  async apply(): Promise<void> {
    const { level, status, list } = this;
    // A choice that is switched off spreads false or null, which adds no key, so that field is
    // absent from the changes and not sent as empty.
    const changes: MemberChanges = { ...(this.changesLevel && level && { level: { levelId: level.id, levelName: level.levelName } }), ...(this.changesStatus && { status }) };
    const changed = await changeMembers([...list.ticked.values()], changes);
    list.tick(changed as ListedMember[], false);
    // Choices are reset only when nobody is left ticked. If 2 of 10 fail, those 2 stay ticked with
    // the choices intact for another try. It goes through set because code after an await is
    // outside the action.
    if (!list.ticked.size) this.set({ changesLevel: false, level: null, changesStatus: false, status: 1 });
  }
}
