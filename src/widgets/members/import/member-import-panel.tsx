/*
 * Brings members in from a workbook: choose a file, read it, look through its rows, confirm, and
 * follow the job to its result. The rows and the job live in the shared MemberImportService, while
 * the panel itself holds just the reading flag and the fault text. That is why a closed panel can
 * be opened again in the middle of a run. Result reads the same service and can save the failed
 * rows as a new workbook.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { ImportMemberRow } from '../../../services/members/import/check-rows';
import { MemberImportService } from '../../../services/members/import/member-import-service';
import { NotAllowed } from '../../../services/session/not-allowed';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { Badge } from '../../kit/badge';
import { ImportFrame } from '../../kit/import-frame';
import { JobProgress } from '../../kit/job-progress';
import { TouchButton } from '../../kit/touch-button';
import { chooseFile, saveWorkbook } from '../../kit/workbook';
import { DownloadIcon, UserPlusIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { MessageBar } from '../../shell/messages/message-bar';
import { askToImport } from './import-question';
import { ImportRows } from './import-rows';
import styles from './member-import-panel.module.css';
import { readMemberFile } from './read-member-file';

/** Members from a workbook, in a dialog. Lists follow the members' table by themselves. */
export const showMemberImport = (): Promise<void> => ask(MemberImportDialog, {}, { dismissible: false, name: 'MemberImportDialog' });

const MemberImportDialog = ({ close }: DialogProps<void>) => (
  <DialogFrame title={S('member_management.import_panel_title')} icon={<UserPlusIcon size={24} />} width={1180} height={720} onClose={() => close()}>
    <MemberImportPanel onClose={() => close()} />
  </DialogFrame>
);

/** It fills its place; an import goes on when it is closed, and shows again here. */
const MemberImportPanel = observer(function MemberImportPanel({ onClose }: { onClose?: () => void }) {
  const members = shared(MemberImportService);
  const { fileName, rows, job } = members;
  const [isReading, setReading] = useState(false);
  const [fault, setFault] = useState<string | null>(null);
  // On opening, rows left from an earlier visit are dropped if no job has run on them. A job that
  // is running or has ended is kept, so its progress or result is shown again. The state is read
  // inside the effect and is not among its dependencies, so a later change of state alone does not
  // clear anything.
  useEffect(() => {
    if (job.state === 'idle') members.clear();
  }, [job, members]);

  const choose = async (): Promise<void> => {
    const file = await chooseFile('.xlsx,.xls').catch((error: unknown) => MessageBar.show(`${S('member_management.import_file_error')}: ${errorText(error)}`, { kind: 'error' }));
    // Without a file nothing has been touched yet, so the rows and fault on the screen stay as
    // they were.
    if (!file) return;
    setFault(null);
    setReading(true);
    try {
      const found = await readMemberFile(file);
      // The file is opened before its rows are counted, so an empty one also takes the place of
      // the file before it and its name can stand beside the fault.
      await members.open(file.name, found);
      if (!found.length) setFault(S('member_management.import_no_data'));
    } catch (error) {
      setFault(`${S('member_management.import_parse_error')}: ${errorText(error)}`);
    } finally {
      // Runs after success and failure alike; otherwise the start button would stay disabled after
      // a file that could not be read.
      setReading(false);
    }
  };
  const start = async (): Promise<void> => {
    // The question gets all rows that are left, faulty ones too, since it tells how many of them
    // have errors. The number on the start button counts just those without errors.
    const choice = await askToImport(members.left);
    if (!choice) return;
    try {
      // The message comes only when start answers with something truthy. The figures are read
      // after the wait from the job this render took out of the service, so they hold as long as
      // start works on that same object. A single failure turns the message into a warning.
      if (await members.start(choice)) MessageBar.show(S('member_management.import_complete', { success: job.succeeded, failed: job.failures.length }), { kind: job.failures.length ? 'warning' : 'success' });
    } catch (error) {
      // A missing right is told in the till's usual way and leaves no fault in the panel; other
      // errors stay there as text.
      if (error instanceof NotAllowed) return tillMessages.noPermission(error.right);
      setFault(`${S('member_management.import_failed')}: ${errorText(error)}`);
    }
  };
  const clear = (): void => {
    setFault(null);
    members.clear();
  };
  // Rows without errors among those still left. At 0 the start button is disabled, so a file with
  // nothing but faulty rows cannot be started.
  const sound = members.left.filter(({ errors }) => !errors.length).length;
  const actions = (
    <>
      {onClose && <TouchButton onClick={onClose}>{S('member_management.import_close')}</TouchButton>}
      <TouchButton kind="primary" busy={job.isRunning} disabled={isReading || !sound} onClick={() => void start()}>
        {S('member_management.import_start_btn')} ({sound})
      </TouchButton>
    </>
  );
  const hint = (
    <>
      {S('member_management.import_file_format')}
      <br />
      {S('member_management.import_supported_fields')}
    </>
  );
  // Clearing is withheld while the job runs, because its rows are still in use. The progress place
  // shows the running job first, then the result once at least one row is done, and nothing before
  // that.
  return (
    <ImportFrame
      file={fileName || null}
      count={S('member_management.import_total_records', { count: rows.length })}
      badges={<Counts rows={rows} />}
      isReading={isReading}
      fault={fault}
      invitation={{ title: S('member_management.import_drag_hint'), hint, button: S('member_management.import_select_file') }}
      onChoose={choose}
      onClear={job.isRunning ? undefined : clear}
      progress={job.isRunning ? <JobProgress job={job} title={S('member_management.import_importing')} /> : job.done > 0 && <Result />}
      rows={<ImportRows members={members} />}
      actions={actions}
    />
  );
});

/**
 * Valid and faulty rows add up to the whole, but warnings are counted apart from them. Of 10 rows
 * with 2 faulty and 3 with warnings, the badges read 8, 2 and 3, and a faulty row with a warning
 * is in both of the last two.
 */
function Counts({ rows }: { rows: readonly ImportMemberRow[] }) {
  const faulty = rows.filter(({ errors }) => errors.length).length;
  return (
    <>
      <Badge color="success">
        {S('member_management.import_valid')}: {rows.length - faulty}
      </Badge>
      <Badge color={faulty ? 'danger' : 'grey'}>
        {S('member_management.import_error')}: {faulty}
      </Badge>
      <Badge color="warning">
        {S('member_management.import_warning')}: {rows.filter(({ warnings }) => warnings.length).length}
      </Badge>
    </>
  );
}

/** Who puts them right brings the same file in again: an import knows these heads whatever the till's language. */
const failureColumns = ['行号', '卡号', '姓名', '手机号', '等级', '余额', '积分', '错误原因'];
/**
 * Further heads, each with the row field it is filled from. They are added to the sheet only when
 * a failed row has something in that field.
 */
const moreColumns = { 性别: 'gender', 生日: 'birthday', 地址: 'address', 备注: 'remarks' } as const;

/** How it ended, and what is still to be put right. */
const Result = observer(function Result() {
  const members = shared(MemberImportService);
  const { failures, succeeded } = members.job;
  // The service counts these two fates; succeeded and failures come from the job.
  const [updated, skipped] = [members.count('updated'), members.count('skipped')];
  const saveFailed = async (): Promise<void> => {
    try {
      // One failed row with a birthday is enough to give the whole sheet that column. A field that
      // is empty in all failed rows gets none.
      const besides = Object.entries(moreColumns).filter(([, field]) => failures.some(({ item }) => item[field]));
      // The order must match failureColumns, with the further fields last in the order of their
      // heads. Balance and points go out as they were written, not as parsed amounts, so a figure
      // that could not be read is there to be corrected.
      const lines = failures.map(({ item, reason }) => [String(item.rowNumber), item.cardNo, item.name, item.phone, item.levelName, item.balance, item.points, reason, ...besides.map(([, field]) => item[field])]);
      await saveWorkbook(`${S('member_management.import_failed_sheet')}.xlsx`, [[...failureColumns, ...besides.map(([head]) => head)], ...lines]);
    } catch (error) {
      MessageBar.show(`${S('member_management.import_failed')}: ${errorText(error)}`, { kind: 'error' });
    }
  };
  return (
    <div className={styles.result}>
      <b>{S('member_management.import_result')}</b>
      <Badge color="success">
        {S('member_management.import_success_count')}: {succeeded}
      </Badge>
      <Badge color={failures.length ? 'danger' : 'grey'}>
        {S('member_management.import_failed_count')}: {failures.length}
      </Badge>
      {updated > 0 && (
        <Badge color="info">
          {S('member_management.import_updated_count')}: {updated}
        </Badge>
      )}
      {skipped > 0 && (
        <Badge>
          {S('member_management.import_skipped_count')}: {skipped}
        </Badge>
      )}
      {failures.length > 0 && (
        <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={saveFailed}>
          {S('member_management.import_export_failed')}
        </TouchButton>
      )}
    </div>
  );
});
