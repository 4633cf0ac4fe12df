import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { Badge, type BadgeColor } from '../../kit/badge';
import { TouchButton } from '../../kit/touch-button';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import styles from './document-detail.module.css';

/** A label and what it says; `-` where nothing does. */
export type Fact = readonly [label: string, value: ReactNode];

export interface DocumentDetail<Line> {
  title: string;
  icon?: ReactNode;
  /** Above its facts; both may be missing. */
  heading?: string;
  facts?: readonly Fact[];
  /** Above the lines. */
  linesHeading?: string;
  lines: readonly Line[];
  columns: readonly TableColumn<Line>[];
  /** Stands there where there are no lines. */
  empty?: string;
  /** Below them, at the end. */
  total?: ReactNode;
  width?: number;
}

/** All that the server knows of a document, or of a party and its documents. */
export const showDetail = <Line,>(detail: DocumentDetail<Line>): Promise<void> => ask(DetailDialog<Line>, detail);

const DetailDialog = <Line,>({ title, icon, heading, facts, linesHeading, lines, columns, empty = S('inventory.no_goods'), total, width = 760, close }: DocumentDetail<Line> & DialogProps<void>) => (
  <DialogFrame title={title} icon={icon} width={width} height={640} actions={<TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>}>
    <div className={styles.body}>
      {heading && <h3>{heading}</h3>}
      {facts && <Facts facts={facts} />}
      {linesHeading && <h3>{linesHeading}</h3>}
      <div className={styles.lines}>
        <VirtualTable columns={columns} rows={lines} empty={empty} />
      </div>
      {total && <p className={styles.total}>{total}</p>}
    </div>
  </DialogFrame>
);

/** Where there is nothing but facts. */
export const showFacts = (props: { title: string; icon?: ReactNode; facts: readonly Fact[] }): Promise<void> => ask(FactsDialog, props);

const FactsDialog = ({ title, icon, facts, close }: { title: string; icon?: ReactNode; facts: readonly Fact[] } & DialogProps<void>) => (
  <DialogFrame title={title} icon={icon} width={640} actions={<TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>}>
    <Facts facts={facts} />
  </DialogFrame>
);

export const Facts = ({ facts }: { facts: readonly Fact[] }) => (
  <dl className={styles.facts}>
    {facts.map(([label, value]) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd>{value === '' || value === null || value === undefined ? '-' : value}</dd>
      </div>
    ))}
  </dl>
);

export type StatusWords = Readonly<Record<string, readonly [text: string, color: BadgeColor]>>;

/** What the server says of a document, in the words of most lists. */
export const statusWords = (): StatusWords => ({
  draft: [S('wholesale.status_pending_audit'), 'warning'],
  pending: [S('wholesale.status_pending_audit'), 'warning'],
  approved: [S('wholesale.status_approved'), 'success'],
  completed: [S('wholesale.status_approved'), 'success'],
  rejected: [S('wholesale.status_rejected'), 'danger'],
});

/** `<StatusBadge words={statusWords()} status="approved" />`; a word that it doesn't know stands as it is. */
export const StatusBadge = ({ words, status }: { words: StatusWords; status: string }) => {
  const [text, color] = words[status] ?? [status, 'grey'];
  return <Badge color={color}>{text}</Badge>;
};
