/*
 * Lets somebody choose who gets a coupon, type how many each receives, and starts giving them out.
 * The dialog keeps the way of choosing, the ticked levels and the ticked members as separate
 * states, and turns them into one description of the recipients only on saving. The job itself
 * lives outside the dialog and is read through `distribution()`, so its progress shows in
 * whichever dialog is open while it runs. Levels and members are ticked in two small components
 * that own no selection: they report a whole new set to the dialog.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { CouponTemplate } from '../../../models/coupon-template';
import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { CouponService, type DistributionResult, distribution, type Recipients } from '../../../services/members/terms/coupon-service';
import { MemberLevelService } from '../../../services/members/terms/member-level-service';
import { NotAllowed } from '../../../services/session/not-allowed';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { Chips } from '../../kit/chips';
import { FormDialog } from '../../kit/form-dialog';
import { JobProgress } from '../../kit/job-progress';
import { Latest } from '../../kit/latest';
import { SearchField } from '../../kit/section-bar';
import { Segments } from '../../kit/tabs';
import { TickList } from '../../kit/tick-list';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { goToFirst } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { MessageBar } from '../../shell/messages/message-bar';
import { listMembers, phoneOf } from '../pick-members';
import styles from './coupon-distribute-dialog.module.css';
import { couponValue } from './coupon-value';

const numbers = { quantity: { label: 'member_management.quantity_per_person', decimals: 0, least: 1, otherwise: 1 } } as const satisfies Record<string, TypedNumber>;

/** Gives coupons of a kind to members. It goes on when the dialog is closed. */
export const distributeCoupon = (template: CouponTemplate): Promise<void> => ask(CouponDistributeDialog, { template }, { dismissible: false, name: 'CouponDistributeDialog' });

const CouponDistributeDialog = observer(function CouponDistributeDialog({ template, close }: { template: CouponTemplate } & DialogProps<void>) {
  const [form] = useState(() => new TypedForm({ quantity: '1' }, numbers, true));
  const [type, setType] = useState<Recipients['type']>('allMembers');
  // Levels and members are kept apart and survive a change of `type`: going from levels to members
  // and back finds the same ticks. Only the set that belongs to the current `type` is sent.
  const [levelIds, setLevelIds] = useState<ReadonlySet<number>>(new Set());
  const [memberIds, setMemberIds] = useState<ReadonlySet<number>>(new Set());
  // Read on each render and not kept in state. While this job runs, the dialog counts as saving,
  // even if it was opened after the job had started.
  const job = distribution();

  // Answers the recipients, or a text that says what is still to be chosen; the caller tells them
  // apart by `typeof`. With levels 2 and 5 ticked it gives type `byLevel` and the ids [2, 5]; with
  // none ticked it gives the text.
  const recipients = (): Recipients | string => {
    if (type === 'byLevel') return levelIds.size ? { type, levelIds: [...levelIds] } : S('member_management.select_at_least_one_level');
    if (type === 'specifiedMembers') return memberIds.size ? { type, memberIds: [...memberIds] } : S('member_management.select_at_least_one_member');
    return { type };
  };
  const giveOut = async (): Promise<void> => {
    // The choice is checked before the form is saved, so an empty selection ends in a warning and
    // nothing is sent.
    const chosen = recipients();
    if (typeof chosen === 'string') return MessageBar.show(chosen, { kind: 'warning' });
    // Filled from inside the callback. It stays undefined when `form.save` never gets as far as
    // calling it, or when the right is missing, and then there is no result to tell.
    let result: DistributionResult | undefined;
    try {
      await form.save(async ({ quantity }) => {
        result = await shared(CouponService).distributeCoupons(template.id!, quantity!, chosen);
      });
    } catch (error) {
      // Only a missing right is told here. Every other error goes on to whoever called `onSave`.
      if (!(error instanceof NotAllowed)) throw error;
      tillMessages.noPermission(error.right);
    }
    if (!result) return;
    MessageBar.show(result.message, { kind: result.success ? 'success' : 'error' });
    // After a failure the dialog stays open, with the quantity and the ticks as they were, for
    // another try.
    if (result.success) close();
  };
  const name = template.templateName;
  return (
    // The number of coupons is typed before anybody is chosen, and each search for members ends with Enter.
    <FormDialog title={S('member_management.distribute_coupon_title', { name })} width={880} isSaving={form.isSaving || job.isRunning} danger saveLabel={S('member_management.confirm_distribute')} onSave={giveOut} onClose={() => close()}>
      {job.isRunning && <JobProgress job={job} title={S('member_management.distributing')} />}
      <p className={styles.facts}>
        <b>{couponValue(template)}</b>
        <span>{S('member_management.remaining_coupons', { count: template.totalQuantity - template.issuedQuantity })}</span>
      </p>
      <Segments
        label={S('member_management.distribute_method')}
        value={type}
        onChange={setType}
        choices={[
          { value: 'allMembers', label: S('member_management.all_members') },
          { value: 'byLevel', label: S('member_management.by_level') },
          { value: 'specifiedMembers', label: S('member_management.specified_members') },
        ]}
      />
      {type === 'byLevel' && <LevelChips chosen={levelIds} onChange={setLevelIds} />}
      {type === 'specifiedMembers' && <MemberTicks chosen={memberIds} onChange={setMemberIds} />}
      <TypedField form={form} name="quantity" suffix={S('member_management.unit_zhang')} />
    </FormDialog>
  );
});

/**
 * The selection belongs to the dialog. Whoever gets these props must pass a new set to `onChange`
 * and leave `chosen` unchanged.
 */
interface ChosenProps {
  chosen: ReadonlySet<number>;
  onChange: (chosen: ReadonlySet<number>) => void;
}

/**
 * Takes the id out if it is there and adds it if not, relying on `delete` answering whether it
 * found something: {3, 5} with 5 gives {3}, and with 4 gives {3, 5, 4}. The copy is needed because
 * React skips a state that is the same object as before.
 */
function toggled(chosen: ReadonlySet<number>, id: number): ReadonlySet<number> {
  const next = new Set(chosen);
  if (!next.delete(id)) next.add(id);
  return next;
}

function LevelChips({ chosen, onChange }: ChosenProps) {
  const [levels, setLevels] = useState<readonly MemberLevel[]>([]);
  // Runs once, when the chips appear. `void` drops the promise, since an effect may return nothing
  // but a cleanup function.
  useEffect(() => void shared(MemberLevelService).getActiveMemberLevels().then(setLevels), []);
  return (
    <Chips choices={levels.map(({ id, levelName }) => ({ value: id!, label: levelName }))} chosen={[...chosen]} onToggle={(id) => onChange(toggled(chosen, id))} />
  );
}

/** The newest members, or those that a search finds; whoever is ticked stays so. */
const MemberTicks = observer(function MemberTicks({ chosen, onChange }: ChosenProps) {
  // Created once and kept across renders, as both the effect below and the list read from the same
  // object.
  const [found] = useState(() => new Latest<readonly Member[]>(true));
  const [text, setText] = useState('');
  const search = useRef<HTMLDivElement>(null);
  // Puts the keyboard into the first input of this block, the search field, as soon as the member
  // list appears.
  useEffect(() => goToFirst(() => search.current?.querySelectorAll('input')), []);
  // Asks again on each change of the text. React runs the cleanup of the previous text before the
  // next question, so `found` is disposed and then asked again; it has to stay usable after
  // `dispose`.
  useEffect(() => {
    // Spaces at the ends are ignored: " 138 " looks for the same members as "138".
    void found.ask(() => listMembers(text.trim()));
    return () => found.dispose();
  }, [found, text]);
  return (
    <div ref={search} className={styles.members}>
      <b>{S('member_management.selected_members_count', { count: chosen.size })}</b>
      <SearchField value={text} placeholder={S('member_management.search_member_hint')} onChange={setText} />
      <TickList
        rows={found.answer ?? []}
        keyOf={({ id }) => id!}
        name={({ name }) => name}
        end={phoneOf}
        isTicked={({ id }) => chosen.has(id!)}
        onToggle={({ id }) => onChange(toggled(chosen, id!))}
        height={220}
        empty={found.answer && S('member_management.no_matching_members')}
      />
    </div>
  );
});
