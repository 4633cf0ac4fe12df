import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { currentId } from '../../../database/database-helper';
import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { S } from '../../../l10n/localization-service';
import { getMemberById, getMemberByPhone } from '../../../services/members/member-lookups';
import { isPhone } from '../../../services/members/member-records';
import { saveMember } from '../../../services/members/save-member';
import { sha256 } from '../../../utils/sha256';
import { type TypedChanges, TypedForm } from '../../kit/typed-form';

/** What can be changed of a member by hand. */
interface Entry {
  name: string;
  phone: string;
  birthday: string;
  remarks: string;
  address: string;
  cardExpiryDate: string;
  hasPassword: boolean;
  /** Typed anew; the stored one is never shown. */
  password: string;
  /** Chosen anew. */
  level: MemberLevel | null;
}

type Changes = TypedChanges<Entry, object>;

/** What the keys of the dialog type into. */
export type TypedText = 'phone' | 'password' | 'remarks' | 'address';

const digitsOf: Partial<Readonly<Record<TypedText, number>>> = { phone: 11, password: 6 };

const entryOf = (member: Member): Entry => ({
  name: member.name,
  phone: isPhone(member.phone) ? member.phone! : '',
  birthday: member.birthday ?? '',
  remarks: member.remarks ?? '',
  address: member.address ?? '',
  cardExpiryDate: member.cardExpiryDate ?? '',
  hasPassword: member.payPasswordEnabled,
  password: '',
  level: null,
});

/** What changes by itself while somebody edits the rest. */
const figuresOf = ({ balance, principalBalance, giftBalance, points, consumptionCount, coupons }: Member) => ({ balance, principalBalance, giftBalance, points, consumptionCount, coupons });

/** A member as stored, and what is typed and chosen about them until it is saved. */
export class MemberProfile {
  readonly form: TypedForm<Entry, object>;
  /** The field that the keys type into. */
  typed: TypedText | null = null;

  constructor(public member: Member) {
    this.form = new TypedForm<Entry, object>(entryOf(member), {});
    makeAutoObservable(this, { member: observableRef, form: false }, { deep: false, autoBind: true });
  }

  /** Money, points and coupons as they are by now. What is typed stays, and so does what it was typed over. */
  async refresh(): Promise<void> {
    const { id } = this.member;
    const stored = id === null ? null : await getMemberById(currentId('members', id));
    if (!stored) return;
    runInAction(() => {
      const { levelName, discountRate } = this.member;
      // The server lists members without what their level gives.
      this.member = { ...this.member, ...figuresOf(stored), levelName: levelName ?? stored.levelName, discountRate: discountRate ?? stored.discountRate };
    });
  }

  type(field: TypedText | null): void {
    this.typed = field;
  }

  write(field: TypedText, text: string): void {
    const digits = digitsOf[field];
    const wanted = field === 'password' ? text.replace(/\D/g, '') : text;
    if (!digits || (wanted.length <= digits && /^\d*$/.test(wanted))) this.form.set({ [field]: wanted });
  }

  /** Once at a time. Answers why not, in words for the user; null once it is saved. */
  async save(): Promise<string | null> {
    let refused: string | null = null;
    await this.form.save(async (changes) => {
      refused = (await this.faultIn(changes)) ?? (await this.store(changes));
    });
    return refused;
  }

  /** Nothing but this: what is typed and not saved goes with the card. */
  cancelCard(): Promise<string | null> {
    return saveMember({ ...this.member, status: 0 }, this.member);
  }

  private async store({ level, hasPassword, password, ...changes }: Changes): Promise<string | null> {
    const { member } = this;
    const terms = level && { levelId: level.id, levelName: level.levelName, discountRate: level.discountRate / 100, enableMemberPrice: level.enableMemberPrice };
    const edited = { ...member, ...changes, ...terms, payPasswordEnabled: hasPassword ?? member.payPasswordEnabled, payPassword: password ? await sha256(password) : member.payPassword };
    const refused = await saveMember(edited, member);
    if (refused !== null) return S('member_management.save_failed', { reason: refused });
    runInAction(() => {
      this.member = { ...edited, ...figuresOf(this.member) };
      this.form.begin(entryOf(edited));
    });
    return null;
  }

  /** A phone names one member, and whoever is asked for a password has six digits to type. */
  private async faultIn({ phone, hasPassword, password }: Changes): Promise<string | null> {
    const refuse = (field: 'phone' | 'password', message: string): string => (this.form.refuse(field, message), message);
    if (phone !== undefined) {
      if (!isPhone(phone)) return refuse('phone', S('member_management.validation_phone_format'));
      const holder = await getMemberByPhone(phone);
      if (holder && holder.id !== currentId('members', this.member.id)) return refuse('phone', S('member_management.validation_phone_exists'));
    }
    const lacksPassword = hasPassword && !password && !this.member.payPassword;
    return lacksPassword || (password && password.length < 6) ? refuse('password', S('member_management.validation_password_format')) : null;
  }
}
