import dayjs from 'dayjs';
import { S } from '../../../l10n/localization-service';
import { text } from '../../../models/read-json';
import { localDateText } from '../../../utils/local-time';
import { Badge } from '../../kit/badge';
import { DayPicker } from '../../kit/day-picker';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import { type LineColumn, LineField } from '../../kit/line-table';
import { type FormLine, isMistyped } from './form-line';
import styles from './document-head.module.css';

/** Fields side by side above the lines of a document. */
export const HeadRow = ({ children }: { children: React.ReactNode }) => <div className={styles.row}>{children}</div>;

/** What stands there and nobody changes. */
export const SaidField = ({ label, children }: { label: string; children: React.ReactNode }) => (
  <Field label={label}>
    <span className={styles.said}>{children}</span>
  </Field>
);

/** Today where nothing readable stands. */
export const dayOf = (value: unknown): string => /^\d{4}-\d\d-\d\d/.exec(text(value) ?? '')?.[0] ?? localDateText();

/** A day as it is sent, whenever it lies: `2026-12-23`. */
export const DayField = ({ label, day, isRequired, onChange }: { label: string; day: string; isRequired?: boolean; onChange: (day: string) => void }) => (
  <Field label={label} isRequired={isRequired}>
    <DayPicker aria-label={label} w={200} size="md" valueFormat="YYYY-MM-DD" minDate="2020-01-01" maxDate={undefined} value={dayjs(day).toDate()} onPick={(midnight) => onChange(localDateText(midnight))} />
  </Field>
);

/** Whether it is approved by saving it. A status that is neither stays as it came, and nothing is shown as chosen until somebody does. */
export const ApprovalField = ({ status, onChange, draft = S('documents.draft') }: { status: string; onChange: (status: string) => void; draft?: string }) => (
  <Field label={S('documents.approval')}>
    <Dropdown
      label={S('documents.approval')}
      width={200}
      hint={S('dialogs.central_barcode.please_select')}
      choices={[{ value: 'draft', label: draft }, { value: 'approved', label: S('documents.approve_at_once') }]}
      value={status === 'draft' || status === 'approved' ? status : ''}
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

/** Whoever holds the lines. */
interface LineOwner {
  line: FormLine & { key: number };
  form: { setLine: (key: number, changes: Partial<FormLine>) => void; writeQuantity: (key: number, quantity: string) => void };
}

interface QuantityProps extends LineOwner {
  label: string;
  /** Without a number the document isn't saved. */
  isRequired?: boolean;
}

/** How much of it; red while no number stands there. A plus before it: what was typed earlier counts too. */
export const QuantityField = ({ label, line: { key, quantity, typedOver }, form, isRequired = false }: QuantityProps) => (
  <LineField isFigure name="quantity" unit={typedOver && '+'} label={label} value={quantity} isWrong={isMistyped(quantity) || (isRequired && !quantity.trim())} onChange={(typed) => form.writeQuantity(key, typed)} />
);

export const PriceField = ({ label, line: { key, price }, form }: LineOwner & { label: string }) => (
  <LineField isFigure unit="¥" label={label} value={price} isWrong={isMistyped(price)} onChange={(typed) => form.setLine(key, { price: typed })} />
);

/** Marked where the shop has never sold it. */
export const NameField = ({ line: { key, name, isNew }, form }: LineOwner) => (
  <span className={styles.name}>
    {isNew && <Badge color="new">{S('inventory.new_tag')}</Badge>}
    <LineField label={S('inventory.product_name')} value={name} onChange={(typed) => form.setLine(key, { name: typed })} />
  </span>
);

/** The first column of most documents. */
export const barcodeColumn = (): LineColumn<FormLine> => ({ key: 'barcode', title: S('inventory.barcode'), width: '126px', cell: ({ barcode }) => <span className={styles.code}>{barcode || '-'}</span> });

/** Below the lines, or the details of a document: what it comes to. */
export const Total = ({ label, color, children }: { label: string; color?: string; children: React.ReactNode }) => (
  <span>
    {label}
    {S('documents.colon')}
    <b style={{ color: color && `var(--${color})` }}>{children}</b>
  </span>
);
