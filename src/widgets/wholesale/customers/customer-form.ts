import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { given } from '../../../models/read-json';
import { S } from '../../../l10n/localization-service';
import { createMember, isCardTaken } from '../../../services/members/new-member';
import { saveMember } from '../../../services/members/save-member';
import { setting } from '../../../services/shell/stored-settings';
import { phoneOf } from '../../../services/statistics/wholesale-customers';
import { sha256 } from '../../../utils/sha256';
import { TypedForm } from '../../kit/typed-form';

interface Entry {
  name: string;
  phone: string;
  memberNo: string;
  birthday: string;
  address: string;
  remarks: string;
  creditLimit: string;
  hasPassword: boolean;
  /** Empty keeps the stored one, which is never shown. */
  password: string;
  /** Chosen anew. */
  level: MemberLevel | null;
}

const numbers = { creditLimit: { label: 'traders.credit_limit', decimals: 2, otherwise: 0 } } as const;

const entryOf = (customer: Member | null): Entry => ({
  name: customer?.name ?? '',
  phone: customer ? phoneOf(customer) : '',
  memberNo: customer?.memberNo ?? '',
  birthday: customer?.birthday ?? '',
  address: customer?.address ?? '',
  remarks: customer?.remarks ?? '',
  creditLimit: customer?.creditLimit ? String(customer.creditLimit) : '',
  hasPassword: customer?.payPasswordEnabled ?? false,
  password: customer?.payPassword ? '' : setting('default_member_password'),
  level: null,
});

/** Whoever has no name is called by the card, or by the time. */
const nameOf = ({ name, memberNo }: Pick<Entry, 'name' | 'memberNo'>): string => name.trim() || `客户${memberNo.trim() || String(Date.now()).slice(8)}`;

/** A new customer, or what is changed of one: whatever was left alone stays as others have changed it since. */
export class CustomerForm {
  readonly form: TypedForm<Entry, typeof numbers>;

  constructor(readonly customer: Member | null) {
    this.form = new TypedForm(entryOf(customer), numbers, customer === null);
  }

  /** The one that is chosen, or was before. */
  get levelId(): number | null {
    return this.form.entry.level?.id ?? this.customer?.levelId ?? null;
  }

  /** New customers begin on the shop's usual terms; others keep theirs until another level is chosen. */
  offer(levels: readonly MemberLevel[]): void {
    if (!this.customer && !this.form.entry.level) this.form.set({ level: levels.find(({ isDefault }) => isDefault) ?? levels[0] ?? null });
  }

  /** Once at a time. Answers why not, in words for the user, or empty where the form itself shows it; null once it is saved. */
  async save(): Promise<string | null> {
    if (this.hasFault()) return '';
    let refused: string | null = null;
    const isSaved = await this.form.save(async ({ name, phone, memberNo, birthday, address, remarks, creditLimit, hasPassword, level }) => {
      const { entry } = this.form;
      // Scanners know no wide letters and digits.
      const cardNo = memberNo?.normalize('NFKC').trim();
      if (cardNo && (await isCardTaken(cardNo))) return void (refused = S('member_management.validation_card_exists'));
      const changes = given({
        name: name === undefined ? undefined : nameOf(entry),
        phone: phone?.normalize('NFKC').trim(),
        // Balance and debt go by the card: nobody is left without one.
        memberNo: cardNo || undefined,
        birthday,
        address: address?.trim(),
        remarks: remarks?.trim(),
        creditLimit,
        payPasswordEnabled: hasPassword,
        payPassword: entry.hasPassword && entry.password ? await sha256(entry.password) : undefined,
      });
      refused = await (this.customer ? saveMember({ ...this.customer, ...changes, ...(level && termsOf(level)) }, this.customer) : add(changes, entry.level ?? undefined));
    });
    return isSaved ? refused : '';
  }

  private hasFault(): boolean {
    const { entry } = this.form;
    if (!entry.name.trim() && !entry.phone.trim()) return !this.form.refuse('name', S('traders.name_or_phone'));
    // Whoever is asked for it has six digits to type.
    const isKept = !entry.password && !!this.customer?.payPassword;
    return entry.hasPassword && !isKept && !/^\d{6}$/.test(entry.password) && !this.form.refuse('password', S('traders.password_wrong'));
  }
}

const termsOf = ({ id, levelName, discountRate, enableMemberPrice }: MemberLevel): Partial<Member> => ({ levelId: id, levelName, discountRate: discountRate / 100, enableMemberPrice });

async function add(customer: Partial<Member>, level?: MemberLevel): Promise<string | null> {
  const made = await createMember(customer, level);
  return typeof made === 'string' ? made : null;
}
