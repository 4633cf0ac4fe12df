import dayjs from 'dayjs';
import { S } from '../../../l10n/localization-service';
import { localDateText } from '../../../utils/local-time';
import { DayPicker } from '../../kit/day-picker';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import styles from './document-head.module.css';

/** Fields side by side above the lines of a document. */
export const HeadRow = ({ children }: { children: React.ReactNode }) => <div className={styles.row}>{children}</div>;

/** What stands there and nobody changes. */
export const SaidField = ({ label, children }: { label: string; children: React.ReactNode }) => (
  <Field label={label}>
    <span className={styles.said}>{children}</span>
  </Field>
);

/** A day as it is sent, whenever it lies: `2026-12-23`. */
export const DayField = ({ label, day, onChange }: { label: string; day: string; onChange: (day: string) => void }) => (
  <Field label={label}>
    <DayPicker aria-label={label} w={200} size="md" valueFormat="YYYY-MM-DD" minDate="2020-01-01" maxDate={undefined} value={dayjs(day).toDate()} onPick={(midnight) => onChange(localDateText(midnight))} />
  </Field>
);

/** Whether it is approved by saving it. A status that neither is stays as it came, unless one is chosen. */
export const ApprovalField = ({ status, onChange, draft = '草稿（待审核）' }: { status: string; onChange: (status: string) => void; draft?: string }) => (
  <Field label="审核状态">
    <Dropdown
      label="审核状态"
      width={200}
      hint={S('dialogs.central_barcode.please_select')}
      choices={[{ value: 'draft', label: draft }, { value: 'approved', label: '直接审核' }]}
      value={status}
      onChange={onChange}
    />
  </Field>
);

/** Names the lines below it; what adds to them stands at the end. */
export const LinesHead = ({ title, children }: { title: string; children?: React.ReactNode }) => (
  <header className={styles.lines}>
    <h3>{title}</h3>
    {children}
  </header>
);
