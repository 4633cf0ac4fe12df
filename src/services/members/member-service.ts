import { makeAutoObservable } from 'mobx';
import * as lookups from './member-lookups';

/** The shop's members, in the till's own database. Their money moves by `moveMemberMoney`. */
export class MemberService {
  readonly getMemberByCardNo = lookups.getMemberByCardNo;
  readonly getMemberByPhone = lookups.getMemberByPhone;
  readonly getMemberById = lookups.getMemberById;

  /** The card whose figures changed last, and how often any did: lists follow by these. */
  changedCardNo: string | null = null;
  changes = 0;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  /** To be called when something of one card has changed; without a card, of any. */
  notifySingleMemberChanged(cardNo: string | null): void {
    this.changedCardNo = cardNo?.trim() || null;
    this.changes += 1;
  }
}
