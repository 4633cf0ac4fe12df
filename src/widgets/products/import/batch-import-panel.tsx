/*
 * Lets somebody pick a spreadsheet, look over its rows and start the import. File, rows, result
 * and running state live in the shared `ProductImport`, while the panel itself holds just the
 * reading flag and the fault text. Choosing a file sends it through `readProductFile` and hands
 * the rows to `work.take`. Starting asks first, then waits for `work.start` and sums up its
 * outcome in a notice. Failures end up as text in the frame, except for a missing right, which has
 * a message of its own.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { ImportRow } from '../../../services/products/import/import-rows';
import { type ImportResult, ProductImport } from '../../../services/products/import/product-import';
import { fetchImportTemplate } from '../../../services/products/import/server-table';
import { NotAllowed } from '../../../services/session/not-allowed';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { Badge } from '../../kit/badge';
import { ImportFrame } from '../../kit/import-frame';
import { JobProgress } from '../../kit/job-progress';
import { TouchButton } from '../../kit/touch-button';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { chooseFile, saveWorkbook } from '../../kit/workbook';
import { CheckCircleIcon, DownloadIcon, WarningIcon } from '../../shell/icons';
import { confirm, notice } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import styles from './batch-import-panel.module.css';
import { readProductFile } from './read-product-file';

/** So many rows tell whether the columns were understood. */
const shownRows = 100;
/**
 * Keeps the notice short; the number of failures above the list still counts them all.
 */
const shownFailures = 10;

/** Brings the goods of a spreadsheet into the shop. It fills its place; an import goes on when it is closed. */
export const BatchImportPanel = observer(function BatchImportPanel({ onClose }: { onClose: () => void }) {
  // The shared instance is what lets a reopened panel show the same file, rows and progress:
  // nothing of the import is kept in component state.
  const work = shared(ProductImport);
  const { file, rows, result, isRunning } = work;
  const [isReading, setReading] = useState(false);
  const [fault, setFault] = useState<string | null>(null);
  // What `open` returns becomes the cleanup of the effect, so it has to be nothing or a function
  // that undoes the opening.
  useEffect(() => work.open(), [work]);

  const choose = async (): Promise<void> => {
    const chosen = await chooseFile('.xlsx,.xls');
    // Without a chosen file nothing is touched: the earlier rows and the earlier fault stay as
    // they are.
    if (!chosen) return;
    setFault(null);
    setReading(true);
    try {
      const read = await readProductFile(chosen);
      // An empty result is handed over too, so the frame goes with the new file name while the
      // fault text says that nothing was found.
      work.take(chosen.name, read);
      if (!read.length) setFault(S('batch_import.nothing_found'));
    } catch (error) {
      // An empty list goes with the new name, so that the rows of the file before are not left
      // ready to be started under the name of one that failed.
      work.take(chosen.name, []);
      setFault(S('batch_import.read_failed', { error: errorText(error) }));
    } finally {
      // Runs after a failed read as well; otherwise the start button would stay disabled, since it
      // waits for `isReading` to end.
      setReading(false);
    }
  };
  const clear = (): void => {
    setFault(null);
    work.take(null, []);
  };
  const start = async (): Promise<void> => {
    // The question counts all rows, including those marked with a fault and those past the
    // preview: with 250 rows it asks about 250, though 100 are listed.
    const question = { title: S('batch_import.confirm_title'), content: <p className={styles.lines}>{S('batch_import.confirm_text', { count: rows.length })}</p>, yes: S('batch_import.start_import') };
    if (!(await confirm(question))) return;
    setFault(null);
    try {
      const outcome = await work.start();
      // `start` may end without an outcome, and then no notice appears.
      if (outcome) tellResult(outcome);
    } catch (error) {
      // A refused right is told by the till's own message, which names the right; any other error
      // becomes the fault text in the frame.
      if (error instanceof NotAllowed) tillMessages.noPermission(error.right);
      else setFault(S('batch_import.import_failed', { error: errorText(error) }));
    }
  };
  const actions = (
    <>
      <TouchButton onClick={onClose}>{S('common.close')}</TouchButton>
      <TouchButton kind="primary" busy={isRunning} disabled={!rows.length || isReading} onClick={start}>
        {S('batch_import.start_import')} ({rows.length})
      </TouchButton>
    </>
  );
  // The badge about the first rows appears from 101 rows on, since 100 still fit the preview.
  // Clearing is withheld while an import runs, by passing no handler. A row with a fault is tinted
  // here, and its name cell gives the reason.
  return (
    <section className={styles.panel}>
      <header>
        <h2>{S('batch_import.title')}</h2>
        <TouchButton icon={<DownloadIcon size={20} />} onClick={saveTemplate}>
          {S('batch_import.download_template')}
        </TouchButton>
      </header>
      <ImportFrame
        file={file}
        count={S('batch_import.preview', { count: rows.length })}
        badges={
          <>
            {rows.length > shownRows && <Badge color="info">{S('batch_import.only_first')}</Badge>}
            {result && <Result result={result} />}
          </>
        }
        isReading={isReading}
        fault={fault}
        invitation={{ title: S('batch_import.drop_hint'), hint: S('batch_import.supported_formats'), button: S('batch_import.select_file') }}
        onChoose={choose}
        onClear={isRunning ? undefined : clear}
        progress={isRunning && <JobProgress job={work.job} title={S(work.isFinishing ? 'batch_import.finishing' : 'batch_import.running')} />}
        rows={rows.length > 0 && <VirtualTable columns={columnsOf()} rows={rows.slice(0, shownRows)} rowColor={({ fault }) => (fault ? 'var(--danger-soft)' : undefined)} />}
        actions={actions}
      />
    </section>
  );
});

/**
 * The failure badge is there even at zero, but grey: 40 goods without a failure give a green 40
 * and a grey 0. New categories and suppliers are mentioned only when there are some.
 */
const Result = ({ result: { succeeded, failures, newCategories, newSuppliers } }: { result: ImportResult }) => (
  <>
    <Badge color="success">{S('common.job_done', { count: succeeded })}</Badge>
    <Badge color={failures.length ? 'danger' : 'grey'}>{S('common.job_failed', { count: failures.length })}</Badge>
    {newCategories > 0 && <Badge color="info">{S('batch_import.new_categories', { count: newCategories })}</Badge>}
    {newSuppliers > 0 && <Badge color="info">{S('batch_import.new_suppliers', { count: newSuppliers })}</Badge>}
  </>
);

/**
 * Sums up a finished import. One failure is enough to change title and icon to the partly done
 * ones. With 25 failures the heading says 25 and the list gives the first ten, keyed by row
 * number, so a row may stand in `failures` only once. The notice is not awaited, so the caller
 * ends while it is still open.
 */
function tellResult({ succeeded, failures }: ImportResult): void {
  const isWhole = !failures.length;
  void notice({
    title: S(isWhole ? 'batch_import.done' : 'batch_import.partly_done'),
    icon: isWhole ? <CheckCircleIcon size={28} /> : <WarningIcon size={28} />,
    content: (
      <div className={styles.result}>
        <b>{S('batch_import.succeeded', { count: succeeded })}</b>
        {!isWhole && (
          <>
            <b data-failed>{S('batch_import.failed', { count: failures.length })}</b>
            <span>{S('batch_import.reasons')}</span>
            <ul>
              {failures.slice(0, shownFailures).map(({ item, reason }) => (
                <li key={item.rowNumber}>{S('batch_import.failed_row', { row: item.rowNumber, reason })}</li>
              ))}
            </ul>
          </>
        )}
      </div>
    ),
  });
}

/**
 * Handles its own failures, so it can serve directly as a click handler. The template is fetched
 * before `saveWorkbook` is called, so a failed fetch saves nothing. The log gets the cause, the
 * user a general message.
 */
async function saveTemplate(): Promise<void> {
  try {
    await saveWorkbook('商品导入模板.xlsx', await fetchImportTemplate());
  } catch (error) {
    debugLog(`⚠️ 下载模板失败: ${errorText(error)}`);
    CenteredToast.error(S('batch_import.template_failed'));
  }
}

/**
 * Null and NaN both become a dash, so neither reaches `Money.format`. Zero is a price like others
 * and is formatted.
 */
const price = (yuan: number | null): string => (yuan === null || Number.isNaN(yuan) ? '-' : `¥${Money.format(yuan)}`);

/**
 * Tests with `||` because a missing code arrives as an empty text, which `??` would let through as
 * a blank cell.
 */
const madeByItself = (text: string) => text || <i className={styles.made}>{S('batch_import.made_by_itself')}</i>;

/**
 * Puts the reason under the name, in the same cell, so a faulty row explains itself without a
 * column for it.
 */
const Faulty = ({ name, fault }: { name: string; fault: string }) => (
  <span className={styles.wrong}>
    {name}
    <small>{fault}</small>
  </span>
);

/** As the texts are now. */
const columnsOf = (): readonly TableColumn<ImportRow>[] => [
  { key: 'row', title: S('batch_import.col_row'), width: '64px', cell: ({ rowNumber }) => rowNumber },
  { key: 'name', title: S('batch_import.col_name'), width: 'minmax(180px, 2fr)', cell: ({ name, fault }) => (fault ? <Faulty name={name} fault={fault} /> : name) },
  { key: 'barcode', title: S('batch_import.col_barcode'), width: '160px', cell: ({ barcode }) => madeByItself(barcode) },
  { key: 'mnemonic', title: S('batch_import.col_mnemonic'), width: '100px', cell: ({ mnemonicCode }) => madeByItself(mnemonicCode) },
  { key: 'plu', title: S('batch_import.col_plu'), width: '68px', cell: ({ pluCode }) => (Number.isNaN(pluCode) ? '-' : (pluCode ?? '-')) },
  { key: 'category', title: S('batch_import.col_category'), width: 'minmax(90px, 1fr)', cell: ({ category }) => category },
  { key: 'unit', title: S('batch_import.col_unit'), width: '72px', cell: ({ unit }) => unit },
  { key: 'retail', title: S('batch_import.col_retail_price'), width: '100px', align: 'end', cell: ({ retailPrice }) => price(retailPrice) },
  { key: 'purchase', title: S('batch_import.col_purchase_price'), width: '100px', align: 'end', cell: ({ purchasePrice }) => price(purchasePrice) },
  { key: 'stock', title: S('batch_import.col_stock'), width: '76px', align: 'end', cell: ({ stock }) => (Number.isNaN(stock) ? '-' : stock) },
  { key: 'supplier', title: S('batch_import.col_supplier'), width: 'minmax(100px, 1fr)', cell: ({ supplier }) => supplier || '-' },
];
