/*
 * Shows rows in a dialog as a plain table with a heading, their count and the time. `previewPage`
 * is the way in and turns away an empty page, so the dialog gets at least one row. The caller
 * supplies the columns, and their `cell` draws what stands in the table.
 */
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { localTimeText } from '../../utils/local-time';
import { TouchButton } from '../kit/touch-button';
import { PrinterIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';
import { ToastUtils } from '../shell/messages/toast-utils';
import styles from './page-preview.module.css';

export interface PreviewColumn<Row> {
  /**
   * Also the React key of the column, so two columns of one preview must not share a title.
   */
  title: string;
  /** Its share of the paper's width. */
  share: number;
  /**
   * Called for each row while the dialog draws, so it should do no more than draw.
   */
  cell: (row: Row) => ReactNode;
}

interface PreviewProps<Row extends { id: number | null }> {
  heading: string;
  columns: readonly PreviewColumn<Row>[];
  rows: readonly Row[];
}

/** The rows of the open page, as they would stand on paper. */
export function previewPage<Row extends { id: number | null }>(props: PreviewProps<Row>): void {
  // Nobody waits for the dialog to close: the caller goes on at once.
  if (props.rows.length) void ask(PagePreview<Row>, props);
  else ToastUtils.info(S('stock_records.nothing_to_print'));
}

function PagePreview<Row extends { id: number | null }>({ heading, columns, rows, close }: PreviewProps<Row> & DialogProps<void>) {
  // Shares are relative and need not add up to 100: 1, 2 and 1 make 4, so the columns get 25%, 50%
  // and 25%. At least one must be above zero, or the division has no usable result.
  const shares = columns.reduce((sum, { share }) => sum + share, 0);
  // The preview is closed first, and the message then stands for four seconds.
  const print = (): void => {
    close();
    MessageBar.show(S('stock_records.no_page_printer'), { seconds: 4 });
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" icon={<PrinterIcon size={20} />} onClick={print}>
        {S('stock_records.print')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('stock_records.preview')} icon={<PrinterIcon />} width={760} actions={actions}>
      <h3 className={styles.heading}>{heading}</h3>
      <table className={styles.table}>
        <colgroup>
          {columns.map(({ title, share }) => (
            <col key={title} style={{ width: `${(share / shares) * 100}%` }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            {columns.map(({ title }) => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={row.id}>
              {columns.map(({ title, cell }) => (
                <td key={title}>{cell(row)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <p className={styles.end}>
        {S('common.total_rows', { count: rows.length })}
        <br />
        {S('stock_records.printed_at', { time: localTimeText().slice(0, 19).replace('T', ' ') })}
      </p>
    </DialogFrame>
  );
}
