/*
 * Lets the user tick members, choose a new level or status for them and run the change as one job.
 * The choices live in a BatchEdit made for the mounted tab, while the member list it wraps owns
 * the ticks and the pages, so ticks can reach beyond the page in view. The job is fetched through
 * memberBatch() wherever it is needed: for the progress display, for the closing counts and for
 * the list of failures. Applying follows a fixed order: name what is missing, confirm, run,
 * report.
 */
import { Checkbox } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { memberBatch } from '../../services/members/change-members';
import { readMemberLevels } from '../../services/members/terms/member-level-service';
import { NotAllowed } from '../../services/session/not-allowed';
import { tillMessages } from '../../widgets/cart/till-messages';
import { Dropdown } from '../../widgets/kit/dropdown';
import { JobProgress } from '../../widgets/kit/job-progress';
import { Notice } from '../../widgets/kit/notice';
import { ServerPager } from '../../widgets/kit/pager';
import { SearchField } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { useStored } from '../../widgets/kit/use-stored';
import { VirtualTable } from '../../widgets/kit/virtual-table';
import { CheckIcon, EditIcon, UserIcon } from '../../widgets/shell/icons';
import { confirm, notice } from '../../widgets/shell/layers/confirm';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { BatchEdit } from './batch-edit';
import styles from './batch-edit-tab.module.css';
import { level, photo, status, who } from './member-cells';
import type { MembersInSight } from './members-in-sight';

/** Gives many members another level or status. */
export const BatchEditTab = observer(function BatchEditTab({ members: { list } }: { members: MembersInSight }) {
  // The function form makes the edit once per mount; making it anew at each render would lose the
  // filters and choices. It keeps the list given at the first render.
  const [edit] = useState(() => new BatchEdit(list));
  // These rows are the open page after filtering, and the page button and its tick state go by
  // them too.
  const { rows, isPageTicked } = edit;
  // The list's own rows decide about errors: one is passed to the table only when the loaded page
  // is empty. A filter that matches nobody therefore leads to the empty notice even while rows are
  // loaded.
  const { ticked, tick, isTicked, error, isLoading, reload, page, pageCount, total, size } = list;
  // Read while rendering, so the observer follows the job. Its panel stays after the run for as
  // long as there are failures to look up.
  const job = memberBatch();
  return (
    <div className={styles.tab}>
      <header className={styles.head}>
        <EditIcon size={24} />
        <h2>{S('member_management.batch_edit')}</h2>
        <span data-on={edit.summary.length > 0 || undefined}>{[S('member_batch.chosen', { count: ticked.size }), edit.summary.join('，')].filter(Boolean).join(' · ')}</span>
        <TouchButton kind="primary" size="small" icon={<CheckIcon size={20} />} busy={job.isRunning} onClick={() => void apply(edit, ticked.size)}>
          {S('member_batch.apply')}
        </TouchButton>
      </header>
      <Choices edit={edit} />
      {(job.isRunning || job.failures.length > 0) && (
        <div className={styles.job}>
          <JobProgress job={job} title={S('member_batch.running')}>
            {job.failures.length > 0 && (
              <TouchButton kind="quiet" size="small" onClick={showFailures}>
                {S('member_batch.see_failed')}
              </TouchButton>
            )}
          </JobProgress>
        </div>
      )}
      <div className={styles.table}>
        <VirtualTable
          look="list"
          rowHeight={88}
          columns={[photo(), who(), level(), status()]}
          rows={rows}
          error={list.rows.length ? null : error}
          isLoading={isLoading}
          onRetry={reload}
          empty={<Notice icon={<UserIcon size={44} />} title={S('member_batch.nobody')} />}
          ticks={{ isTicked, isAllTicked: isPageTicked, tick }}
          onRowClick={(member) => tick([member], !isTicked(member))}
        />
      </div>
      <ServerPager list={list} count={S('member_batch.total', { count: total, size })} place={<bdi>{`${page} / ${pageCount}`}</bdi>}>
        {ticked.size > 0 && (
          <>
            <b>{S('member_batch.chosen_everywhere', { count: ticked.size })}</b>
            <TouchButton kind="quiet" size="small" onClick={list.untickAll}>
              {S('member_batch.clear')}
            </TouchButton>
          </>
        )}
      </ServerPager>
    </div>
  );
});

/** Which members are shown, and what those that are ticked get. */
const Choices = observer(function Choices({ edit }: { edit: BatchEdit }) {
  // The levels feed two dropdowns, the filter and the target. Until they arrive both lack levels,
  // though the filter still offers its entry for all.
  const { latest } = useStored(['member_levels'], readMemberLevels);
  const levels = latest.answer ?? [];
  // Dropdown values are texts, so ids are turned into texts here and back in the handlers. A level
  // with id 3 is offered as '3', and the filter stores the number 3 again.
  const levelChoices = levels.map(({ id, levelName }) => ({ value: String(id), label: levelName }));
  // Handlers change the edit through set, never by assigning fields, so that each change runs as a
  // MobX action.
  const { rows, isPageTicked, set, ofLevel, ofStatus } = edit;
  return (
    <div className={styles.choices}>
      <SearchField value={edit.text} placeholder={S('member_batch.search_hint')} onChange={(text) => set({ text })} />
      <Dropdown width={128} label={S('member_batch.all_levels')} value={String(ofLevel ?? 'all')} choices={[{ value: 'all', label: S('member_batch.all_levels') }, ...levelChoices]} onChange={(value) => set({ ofLevel: value === 'all' ? null : Number(value) })} />
      <Dropdown
        width={120}
        label={S('member_batch.all_statuses')}
        value={String(ofStatus ?? 'all')}
        choices={[
          { value: 'all', label: S('member_batch.all_statuses') },
          { value: '1', label: S('member_batch.enabled') },
          { value: '0', label: S('member_batch.disabled') },
        ]}
        onChange={(value) => set({ ofStatus: value === 'all' ? null : Number(value) })}
      />
      <TouchButton size="small" disabled={!rows.length} onClick={() => edit.tickPage(!isPageTicked)}>
        {isPageTicked ? S('member_batch.leave_page') : S('member_batch.choose_page', { count: rows.length })}
      </TouchButton>
      <hr />
      <Checkbox size="md" label={S('member.level')} checked={edit.changesLevel} onChange={({ target }) => set({ changesLevel: target.checked })} />
      <Dropdown
        width={128}
        label={S('member_batch.target_level')}
        hint={S('member_batch.target_level')}
        disabled={!edit.changesLevel}
        value={String(edit.level?.id ?? '')}
        choices={levelChoices}
        onChange={(value) => set({ level: levels.find(({ id }) => String(id) === value) ?? null })}
      />
      <Checkbox size="md" label={S('member_management.status')} checked={edit.changesStatus} onChange={({ target }) => set({ changesStatus: target.checked })} />
      <Dropdown
        width={104}
        label={S('member_batch.target_status')}
        disabled={!edit.changesStatus}
        value={String(edit.status)}
        choices={[
          { value: '1', label: S('member_management.enabled_status') },
          { value: '0', label: S('member_management.disabled_status') },
        ]}
        onChange={(value) => set({ status: Number(value) })}
      />
    </div>
  );
});

/**
 * Runs from tap to report. The count is the number of ticked members at the tap and serves the
 * question alone; the edit reads the ticks itself when it runs.
 */
async function apply(edit: BatchEdit, count: number): Promise<void> {
  // Stops at the first thing still to be chosen and names it, before any question is put.
  if (edit.missing) return MessageBar.show(S(edit.missing), { kind: 'warning', seconds: 2 });
  // Puts the number of members and the chosen changes on separate lines, so the user confirms both
  // who is touched and what they get.
  const content = `${S('member_batch.confirm', { count })}\n${edit.summary.join('，')}`;
  if (!(await confirm({ title: S('member_batch.confirm_title'), content, yes: S('member_batch.confirm_btn') }))) return;
  try {
    await edit.apply();
  } catch (error) {
    // A lacking right is an expected outcome and gets the usual message, naming the right the
    // error carries. Other errors are passed on, so they are not mistaken for a refusal.
    if (error instanceof NotAllowed) return tillMessages.noPermission(error.right);
    throw error;
  }
  // Fetched after the run, so the counts are those of its end. A single failure turns the message
  // into a warning, even if the others succeeded.
  const { state, succeeded, failures } = memberBatch();
  // Without a word where the login has ended meanwhile.
  if (state !== 'idle') MessageBar.show(S('member_batch.done', { success: succeeded, failed: failures.length }), { kind: failures.length ? 'warning' : 'success' });
}

/** Once they have been read, nothing is left to tell. */
async function showFailures(): Promise<void> {
  const job = memberBatch();
  // One line per failed member, with the reason last. A missing phone leaves a gap and not the
  // word null.
  const lines = job.failures.map(({ item: { name, phone }, reason }) => `${name} ${phone ?? ''}: ${reason}`);
  // Shows the first 20 at most: of 35 failures, 15 are not listed. The wait matters, because the
  // failures must not be forgotten before the notice has been closed.
  await notice({ title: S('member_batch.see_failed'), content: lines.slice(0, 20).join('\n') });
  // A run may be going on when the notice closes; forgetting it then would take away its progress
  // and counts, so it is kept.
  if (!job.isRunning) job.forget();
}
