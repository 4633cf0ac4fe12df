/*
 * Draws the rows of an import as a table and shows for each one how it stands. ImportRows works
 * out a standing from the job's failures, the errors and warnings found when the file was checked,
 * and the fate the import service reports. Row colour, status icon and note all go through that
 * one function, so they agree with each other.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { ImportMemberRow } from '../../../services/members/import/check-rows';
import type { MemberImportService } from '../../../services/members/import/member-import-service';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../../shell/icons';

/** What is wrong with a row, or became of it. */
interface Standing {
  kind: 'error' | 'warning' | 'good';
  /**
   * Empty for a row with nothing to report; the icon then takes a general label and the note shows
   * a dash.
   */
  text: string;
}

type StandingOf = (row: ImportMemberRow) => Standing;

/**
 * Keyed by the kinds of a Standing. A good row has no ground, so it gets no colour of its own.
 */
const looks = {
  error: { Icon: ErrorIcon, ground: 'var(--danger-soft)', ink: 'var(--danger)' },
  warning: { Icon: WarningIcon, ground: 'var(--warning-soft)', ink: 'var(--warning)' },
  good: { Icon: CheckCircleIcon, ground: undefined, ink: 'var(--success)' },
} as const;

/**
 * Text keys for the fates that a row can have once the import has dealt with it.
 */
const fates = { added: 'member_management.import_success_count', updated: 'member_management.import_updated_count', skipped: 'member_management.import_skipped' } as const;

/** All rows of the file. */
export const ImportRows = observer(function ImportRows({ members }: { members: MemberImportService }) {
  const { rows, job } = members;
  // Keyed by the row object itself, not by its number. A failure is found only if its item is the
  // very object that stands in rows; a copied row would lose its reason.
  const reasons = new Map(job.failures.map(({ item, reason }) => [item, reason]));
  // The first match decides: a failure of the job, then errors from the check, then the fate, and
  // last the warnings of a row not yet dealt with. A job's reason replaces the errors of the check
  // instead of joining them.
  const standingOf: StandingOf = (row) => {
    const failure = reasons.get(row) ?? row.errors.join('; ');
    if (failure) return { kind: 'error', text: failure };
    const fate = members.fateOf(row);
    // Whoever is new may have got another level than the file says.
    const notes = fate === 'added' ? row.warnings : [];
    // An added row with one warning becomes a warning and reads "fate; warning". An updated row
    // with the same warning is good and shows its fate alone, because its notes were left empty
    // above. A skipped row is a warning in either case.
    if (fate) return { kind: fate === 'skipped' || notes.length ? 'warning' : 'good', text: [S(fates[fate]), ...notes].join('; ') };
    return { kind: row.warnings.length ? 'warning' : 'good', text: row.warnings.join('; ') };
  };
  return <VirtualTable columns={columnsOf(standingOf)} rows={rows} rowHeight={68} rowColor={(row) => looks[standingOf(row).kind].ground} />;
});

function columnsOf(standingOf: StandingOf): readonly TableColumn<ImportMemberRow>[] {
  // For columns that show a field as it is. The || turns an empty text, null and also 0 into a
  // dash.
  const text = (key: keyof ImportMemberRow & string, title: string, width: string): TableColumn<ImportMemberRow> => ({ key, title, width, cell: (row) => String(row[key] || '-') });
  // Balance and points show the parsed number where there is one: 50 becomes ¥50.00, and 12 points
  // become 12.0. If parsing gave null or NaN, the written text is shown instead, or a dash if
  // nothing was written.
  return [
    text('rowNumber', S('member_management.import_row_number'), '64px'),
    { key: 'status', title: S('member_management.import_status'), width: '74px', align: 'center', cell: (row) => standingIcon(standingOf(row)) },
    text('name', S('member.name'), 'minmax(90px, 1fr)'),
    text('phone', S('member.phone'), '146px'),
    text('cardNo', S('member_management.card_no_label'), '104px'),
    text('levelName', S('member.level'), '96px'),
    { key: 'balance', title: S('member.balance'), width: '96px', align: 'end', cell: ({ balance, balanceAmount }) => figure(balanceAmount, balance, (yuan) => `¥${yuan.toFixed(2)}`) },
    { key: 'points', title: S('member.points'), width: '84px', align: 'end', cell: ({ points, pointsAmount }) => figure(pointsAmount, points, (points) => points.toFixed(1)) },
    text('gender', S('member_management.gender_label'), '74px'),
    text('birthday', S('member_management.birthday_label'), '124px'),
    { key: 'note', title: S('member_management.import_error_warning'), width: 'minmax(160px, 2fr)', cell: (row) => standingText(standingOf(row)) },
  ];
}

/** What cannot be read stands there as it was written. */
const figure = (value: number | null, written: string, format: (value: number) => string): string => (value === null || Number.isNaN(value) ? written || '-' : format(value));

function standingIcon({ kind, text }: Standing) {
  const { Icon, ink } = looks[kind];
  return (
    <span style={{ display: 'inline-flex', color: ink }} role="img" aria-label={text || S('member_management.import_data_normal')}>
      <Icon size={20} />
    </span>
  );
}

const standingText = ({ kind, text }: Standing) => (
  <small title={text} style={{ display: 'block', color: looks[kind].ink, lineHeight: 1.35, whiteSpace: 'normal' }}>
    {text || '-'}
  </small>
);
