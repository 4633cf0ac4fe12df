/*
 * Lays out a report page as plain headings and tables, ready for paper. The sheet sets the title
 * and the facts on top and hands each section to a table of its own. Facts and section titles
 * serve as React keys, so they must differ within a page.
 */
import type { ReportPage, ReportSection } from '../../../services/statistics/wholesale-report-paper';
import styles from './report-sheet.module.css';

/** A report as its paper shows it. */
export const ReportSheet = ({ page: { title, facts, sections } }: { page: ReportPage }) => (
  <article className={styles.sheet}>
    <h1>{title}</h1>
    <header>
      {facts.map((fact) => (
        <span key={fact}>{fact}</span>
      ))}
    </header>
    {sections.map((section) => (
      <Section key={section.title} section={section} />
    ))}
  </article>
);

function Section({ section: { title, total, note, head, rows } }: { section: ReportSection }) {
  // Two customers can have one name.
  const lines = rows.map((cells, no) => ({ no, cells: cells.map((text, place) => ({ place, text })) }));
  // Total, note and head appear only where the section has them. Column titles are keys and must
  // differ, while rows and cells go by place, which is enough as they hold no state.
  return (
    <section>
      <h2>{title}</h2>
      {total && <b>{total}</b>}
      {note && <p>{note}</p>}
      <table>
        {head && (
          <thead>
            <tr>
              {head.map((text) => (
                <th key={text}>{text}</th>
              ))}
            </tr>
          </thead>
        )}
        <tbody>
          {lines.map(({ no, cells }) => (
            <tr key={no}>
              {cells.map(({ place, text }) => (
                <td key={place}>{text}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
