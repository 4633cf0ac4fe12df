/*
 * Draws a support view of the current merchant's catalogue. A state object made once for the
 * mounted screen reads a report, and the page turns it into figures, lists and a diagnosis. While
 * the status is null a loader stands in place of the cards; afterwards the status text comes first
 * and the report below it. A reading that fails still shows cards: the status then holds the
 * error, and the report is the last one read, or the empty one. The header opens the dialog with
 * the file's path, or reads everything again.
 */
import { ActionIcon, Loader } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BackIcon, CheckCircleIcon, icon, RefreshIcon, WarningIcon } from '../../widgets/shell/icons';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { ask, navigator } from '../../widgets/shell/layers/navigator';
import { DatabaseLocationDialog } from './database-location-dialog';
import { DatabaseDebugState } from './database-debug-state';
import { type DatabaseReport, databasePath, diagnose, percentage, reportStatements } from './database-report';
import styles from './database-debug-screen.module.css';

const FolderIcon = icon(<path d="M3 6.5V19h18V8.5h-9l-2-2.5H3Z" />);
const OnwardIcon = icon(<path d="m9 5 7 7-7 7" />);

/** Shows whoever supports a shop what the till's own data holds. It changes nothing. */
export const DatabaseDebugScreen = observer(function DatabaseDebugScreen() {
  // Taking the fields out here, while the observer draws, is what makes a new report or status
  // draw the screen again. `load` still works apart from its object because the state binds it.
  const [{ report, status, load }] = useState(() => new DatabaseDebugState());
  // `load` stays the same function for the life of the state, so drawing again does not read
  // again. `void` keeps the promise out of the effect's result, which React would take for a
  // cleanup function.
  useEffect(() => void load(), [load]);

  return (
    <main className={styles.screen} dir="ltr">
      <header className={styles.bar}>
        <ActionIcon variant="subtle" size="xl" color="white" aria-label={S('shell.back')} onClick={() => navigator().pop()}><BackIcon size={26} /></ActionIcon>
        <h1>{S('database_debug.title')}</h1>
        <ActionIcon variant="subtle" size="xl" color="white" title={S('database_debug.location')} onClick={() => void showLocation()}><FolderIcon size={26} /></ActionIcon>
        <ActionIcon variant="subtle" size="xl" color="white" title={S('common.refresh')} onClick={() => void load()}><RefreshIcon size={26} /></ActionIcon>
      </header>
      {status === null ? (
        <Loader className={styles.loader} />
      ) : (
        <div className={styles.cards}>
          <Card title={S('database_debug.status')}><p className={styles.text}>{status}</p></Card>
          <Report report={report} />
        </div>
      )}
    </main>
  );
});

/**
 * The path is asked for at each opening, and within the `try`: when the query fails, a message
 * tells the reason and no dialog opens.
 */
async function showLocation(): Promise<void> {
  try {
    await ask(DatabaseLocationDialog, { path: await databasePath() });
  } catch (error) {
    MessageBar.show(S('database_debug.no_location', { reason: String(error) }), { kind: 'error' });
  }
}

/**
 * React leaves out an attribute that is undefined, so `data-outcome` is found only on cards that
 * pass a judgement.
 */
function Card({ title, mark, outcome, children }: { title: string; mark?: ReactNode; outcome?: 'good' | 'fair'; children?: ReactNode }) {
  return (
    <section className={styles.card} data-outcome={outcome}>
      <h2>{title}{mark}</h2>
      {children}
    </section>
  );
}

const good = 'var(--success)';
const fair = 'var(--warning)';
const bad = 'var(--danger)';
const plain = 'var(--mantine-color-brand-6)';

/**
 * The two marks are made once and shared by many rows; React elements are not changed after they
 * are made, so one can stand in several places.
 */
const done = <span className={styles.mark} style={{ color: good }}><CheckCircleIcon size={22} /></span>;
const attention = <span className={styles.mark} style={{ color: fair }}><WarningIcon size={22} /></span>;

/**
 * Product figures come from `counts`, which the database reckons over all products on sale, while
 * the lists are drawn from `products`, at most 100 rows. The lists are cut further, to 20 products
 * and 10 unfiled ones: of 14 unfiled rows ten are drawn, and the last line speaks of the other 4.
 */
function Report({ report }: { report: DatabaseReport }) {
  const { counts, categories, products } = report;
  // Only null counts as unfiled. A product whose category id leads to no category of this merchant
  // is filed here, just as `COUNT(category_id)` has it in the report; `categoryOf` is what makes
  // it visible.
  const unfiled = products.filter(({ category_id: category }) => category === null);
  // One filed product of two gives "1 (50.0%)"; without any products it gives "0 (0%)".
  const share = (count: number): string => `${count} (${percentage(count, counts.products)}%)`;
  // `||` rather than `??`, so that an empty name is replaced as well as a null one.
  const names = new Map(categories.map(({ id, category_name: name }) => [id, name || S('database_debug.nameless')]));
  // Three cases: null has no category, a known id gives its name, and an id that is not in the map
  // is shown as lost, with its number to search for.
  const categoryOf = (id: number | null): string => (id === null ? S('database_debug.no_category') : (names.get(id) ?? S('database_debug.lost_category', { id })));
  return (
    <>
      <Card title={S('database_debug.counts')}>
        <Figure label={S('database_debug.products')} value={counts.products} color={plain} />
        <Figure label={`├─ ${S('database_debug.filed')}`} value={share(counts.filed)} color={counts.filed === counts.products ? good : fair} />
        <Figure label={`└─ ${S('database_debug.unfiled')}`} value={share(counts.unfiled)} color={counts.unfiled ? bad : good} />
        <hr />
        <Figure label={S('database_debug.categories')} value={counts.categories} color={plain} />
        <Figure label={`├─ ${S('database_debug.enabled')}`} value={counts.enabled} color={good} />
        <Figure label={`├─ ${S('database_debug.empty')}`} value={counts.empty} color={counts.empty ? fair : good} />
        <Figure label={`└─ ${S('database_debug.filled')}`} value={counts.categories - counts.empty} color={good} />
        <details>
          <summary>{S('database_debug.statements')}</summary>
          <pre className={styles.statements}>{reportStatements(report.merchantId)}</pre>
        </details>
      </Card>
      <Card title={S('database_debug.category_list', { count: categories.length })}>
        {!categories.length && <p className={styles.problem}>{S('database_debug.no_categories')}</p>}
        {categories.map(({ id, category_name: name, status, sort_order: order, product_count: count }) => (
          <Row key={id} id={id} color={status === 1 ? good : undefined} name={name} mark={count ? done : attention}>
            {S('database_debug.category_note', { id, order: order ?? '', status: S(status === 1 ? 'database_debug.on' : 'database_debug.off'), count })}
          </Row>
        ))}
      </Card>
      <Card title={S('database_debug.product_list')}>
        {!products.length && <p className={styles.problem}>{S('database_debug.no_products')}</p>}
        {products.slice(0, 20).map(({ id, product_name: name, category_id: category, retail_price: price }) => (
          <Row key={id} id={id} color={category === null ? undefined : plain} name={name} mark={category === null && attention}>
            {S('database_debug.product_note', { category: categoryOf(category), price: price ?? 0 })}
          </Row>
        ))}
      </Card>
      <Card title={S('database_debug.unfiled_list', { count: unfiled.length })} mark={unfiled.length ? attention : done}>
        <p className={unfiled.length ? styles.text : styles.good}>{S(unfiled.length ? 'database_debug.unfiled_hint' : 'database_debug.all_filed')}</p>
        {unfiled.slice(0, 10).map(({ id, product_name: name, barcode, retail_price: price }) => (
          <Row key={id} id={id} name={name} mark={<OnwardIcon />}>
            {S('database_debug.code_note', { barcode: barcode ?? S('database_debug.no_barcode'), price: price ?? 0 })}
          </Row>
        ))}
        {unfiled.length > 10 && <p className={styles.text}>{S('database_debug.more_unfiled', { count: unfiled.length - 10 })}</p>}
      </Card>
      <Diagnostics report={report} />
    </>
  );
}

/**
 * Judges the same report that the cards above show. Without a problem there is a single card with
 * a title and no text; otherwise problems and suggestions become two indented blocks, one line for
 * each entry, put into one translated text.
 */
function Diagnostics({ report }: { report: DatabaseReport }) {
  const { problems, suggestions } = diagnose(report);
  if (!problems.length) return <Card title={S('database_debug.all_well')} outcome="good" />;
  const list = (lines: readonly string[]): string => lines.map((line) => `  ${line}`).join('\n');
  return (
    <Card title={S('database_debug.problems')} outcome="fair">
      <p className={styles.text}>{S('database_debug.diagnosis', { problems: list(problems), suggestions: list(suggestions) })}</p>
    </Card>
  );
}

/**
 * A label that begins with a branch sign is a part of the figure above it and is marked with
 * `data-part`. `|| undefined` is needed because React would write a `data-` attribute that is
 * false as the text "false", and a selector for the bare attribute would still match.
 */
function Figure({ label, value, color }: { label: string; value: ReactNode; color: string }) {
  return (
    <div className={styles.figure} data-part={/^[├└]/.test(label) || undefined}>
      {label}
      <strong style={{ color }}>{value}</strong>
    </div>
  );
}

/**
 * The default colour takes effect when `color` is undefined, which callers use on purpose: a
 * category that is not enabled and a product without a category pass undefined and get the soft
 * badge.
 */
function Row({ id, color = 'var(--ink-soft)', name, mark, children }: { id: number; color?: string; name: string | null; mark?: ReactNode; children: ReactNode }) {
  return (
    <div className={styles.row}>
      <span className={styles.badge} style={{ background: color }}>{id}</span>
      <div>
        <strong>{name || S('database_debug.nameless')}</strong>
        <small>{children}</small>
      </div>
      {mark}
    </div>
  );
}
