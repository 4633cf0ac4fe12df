import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { localTimeText } from '../../../utils/local-time';
import { FailureNotice } from '../../kit/notice';
import { useStored } from '../../kit/use-stored';
import { Wheel } from '../../kit/wheel';
import styles from './records.module.css';

interface RecordListProps<Row> {
  /** What is read again whenever one of these is written. */
  tables: readonly string[];
  read: () => Promise<readonly Row[]>;
  /** Why there is nothing, and how that changes. */
  empty: ReactNode;
  /** The tracks of a row; without them each is a card beside the last. */
  columns?: string;
  children: (row: Row, index: number) => ReactNode;
}

/** One of the lists about a member. It follows the till's books while it is shown. */
export const RecordList = observer(function RecordList<Row>({ tables, read, empty, columns, children }: RecordListProps<Row>) {
  const { latest, reload } = useStored(tables, read);
  const rows = latest.answer;
  if (!rows) return <div className={styles.notice}>{latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={36} />}</div>;
  if (!rows.length) return <div className={styles.notice}>{empty}</div>;
  return (
    <div className={columns ? styles.rows : styles.cards} style={{ '--columns': columns } as object}>
      {rows.map(children)}
    </div>
  );
});

/** 2026-12-23 18:04 */
export const minute = (time: Date | null): string => (time ? localTimeText(time).slice(0, 16).replace('T', ' ') : '');

/** The same, which reads from the left in every language. */
export const Minute = ({ time }: { time: Date | null }) => <bdi dir="ltr">{minute(time)}</bdi>;

interface ChangeProps {
  change: number;
  decimals: number;
}

/** With its sign: what came in is green. */
export const Change = ({ change, decimals }: ChangeProps) => (
  <b className={styles.end} data-color={change < 0 ? 'low' : 'in'}>
    {change < 0 ? '' : '+'}
    {change.toFixed(decimals)}
  </b>
);
