import { makeAutoObservable, observable, observableRef } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { type Member, normalizeGender } from '../../../models/member';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';
import { later } from '../../shell/later';
import { type JobStep, LongJob } from '../../shell/long-job';
import { hasFetched } from '../../sync/download/completeness';
import { getMemberByCardNo, getMemberByPhone } from '../member-lookups';
import { addMember } from '../new-member';
import { saveMember } from '../save-member';
import { checkRows, type ImportMemberRow, rightFault } from './check-rows';
import type { SheetRow } from './member-sheet';

type Fate = 'added' | 'updated' | 'skipped';

/** Brings members in from a table, one after another. It goes on while nobody looks, and ends with the login. */
export class MemberImportService {
  fileName = '';
  rows: readonly ImportMemberRow[] = [];
  readonly job = new LongJob<ImportMemberRow>();
  /** What became of those that are done. */
  private fates = observable.map<ImportMemberRow, Fate>(undefined, { deep: false });

  constructor() {
    makeAutoObservable<this, 'fates'>(this, { rows: observableRef, job: false, fates: false }, { deep: false, autoBind: true });
  }

  /** Those that a further start still takes: after a failure nobody is brought in twice. */
  get left(): readonly ImportMemberRow[] {
    return this.job.done ? this.rows.filter((row) => !this.fates.has(row)) : this.rows;
  }

  async open(fileName: string, rows: readonly SheetRow[]): Promise<void> {
    const checked = await checkRows(rows);
    this.clear();
    this.fileName = fileName;
    this.rows = checked;
  }

  clear(): void {
    this.job.forget();
    this.fates = observable.map<ImportMemberRow, Fate>(undefined, { deep: false });
    this.fileName = '';
    this.rows = [];
  }

  fateOf(row: ImportMemberRow): Fate | undefined {
    return this.fates.get(row);
  }

  count(fate: Fate): number {
    return [...this.fates.values()].filter((other) => other === fate).length;
  }

  /** Answers whether all rows were gone through. */
  start({ updatesKnown }: { updatesKnown: boolean }): Promise<boolean> {
    const { canAddMember, canEditMember } = shared(PermissionService);
    if (!canAddMember) throw new NotAllowed('rights.add_members');
    if (updatesKnown && !canEditMember) throw new NotAllowed('rights.edit_members');
    const { fates } = this;
    let news: Promise<boolean> | undefined;
    const step: JobStep<ImportMemberRow> = async ([row], run) => {
      const isSure = await (news ??= fetchNews());
      run.check();
      const known = await findKnown(row!);
      run.check();
      const fate = known || isSure ? await bringIn(row!, known, updatesKnown) : { reason: S('member_management.import_no_sync') };
      if (typeof fate !== 'string') return [{ item: row!, reason: fate.reason }];
      fates.set(row!, fate);
    };
    return this.job.start(this.left, step);
  }

  dispose(): void {
    this.job.dispose();
  }
}

/**
 * Another till may have brought in the same sheet, or this one without an answer: nobody gets a second account, balance and
 * all. Answers whether the till knows who is a member.
 */
async function fetchNews(): Promise<boolean> {
  const { SyncManager } = await later.sync();
  await shared(SyncManager).syncDownload({ wait: 120_000 });
  return hasFetched('members');
}

type Known = Member | null | { reason: string };

/** Whoever has the phone or the card; it may have changed since the rows were looked at. */
async function findKnown({ phone, cardNo, errors }: ImportMemberRow): Promise<Known> {
  if (errors.length) return { reason: errors.join('; ') };
  const [ofPhone, ofCard] = await Promise.all([getMemberByPhone(phone), getMemberByCardNo(cardNo)]);
  return ofPhone && ofCard && ofPhone.id !== ofCard.id ? { reason: S('member_management.import_two_members') } : (ofPhone ?? ofCard);
}

async function bringIn(row: ImportMemberRow, known: Known, updatesKnown: boolean): Promise<Fate | { reason: string }> {
  if (known && 'reason' in known) return known;
  if (known && !updatesKnown) return 'skipped';
  const reason = known ? await saveMember({ ...known, ...filledIn(row) }, known) : (rightFault(row) ?? (await addNew(row)));
  if (reason !== null) return { reason };
  return known ? 'updated' : 'added';
}

/** What the row says; an empty cell leaves a member as they are. */
function filledIn({ name, cardNo, phone, gender, birthday, address, remarks }: ImportMemberRow): Partial<Member> {
  const values = { name, memberNo: cardNo, phone, gender: gender && normalizeGender(gender), birthday, address, remarks };
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value));
}

function addNew(row: ImportMemberRow): Promise<string | null> {
  const { name, phone, cardNo, balanceAmount, pointsAmount, level } = row;
  const balance = balanceAmount ?? 0;
  const money = { balance, principalBalance: balance, points: pointsAmount ?? 0 };
  return addMember({ ...filledIn(row), ...money, name: name || `会员${cardNo || phone}`, phone, memberNo: cardNo }, level);
}
