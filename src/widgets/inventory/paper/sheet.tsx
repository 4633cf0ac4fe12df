/*
 * Draws a document from two inputs: the layout decides which blocks appear and how they are set,
 * the content brings finished texts. Sheet goes from heading to footer and leaves the facts to
 * Facts and the goods to Lines. It keeps no state and computes no amounts. The print time is read
 * from the clock while rendering, so it is the time of the last render.
 */
import type { CSSProperties } from 'react';
import type { PaperAlign, PaperLayout } from '../../../services/inventory/print-templates';
import { localTimeText } from '../../../utils/local-time';
import type { SheetContent, SheetFact } from './sheet-content';
import styles from './sheet.module.css';

interface SheetProps {
  /**
   * Drawn as it is given: Sheet does not apply layoutOnPaper, so a caller that wants its rules
   * must do so first.
   */
  layout: PaperLayout;
  content: SheetContent;
  /** As on a roll: the name of goods stands above its figures, which would not fit beside it. */
  isNarrow?: boolean;
}

/**
 * Whatever is neither left nor right is centred.
 */
const aligned = (align: PaperAlign): CSSProperties => ({ textAlign: align === 'left' || align === 'right' ? align : 'center' });

const blank = '__________';

/** The shop's own lines below the table. */
export const notes = ['customText1', 'customText2', 'customText3'] as const;

/** A document as its paper shows it: the sample beside its template, the preview, and what is printed. */
export function Sheet({ layout: { title, header, orderInfo, table, footer }, content, isNarrow }: SheetProps) {
  // The name is the heading only where the template's title text is empty.
  const { name, shop, facts, total } = content;
  // React would write false into a data attribute as the text "false", which a selector for the
  // bare attribute still matches; undefined leaves it out. The other data attributes here do the
  // same.
  return (
    <article className={styles.sheet} data-narrow={isNarrow || undefined} dir="ltr">
      <h1 dir="auto" style={{ fontSize: title.fontSize, ...aligned(title.align) }}>
        {title.text || name}
      </h1>
      {shop && header.showMerchantInfo && (
        <div className={styles.shop}>
          <b>{shop.name}</b>
          <p>联系电话：{shop.phone}</p>
          <p>地址：{shop.address}</p>
        </div>
      )}
      {header.customText && (
        <p dir="auto" className={styles.note} style={aligned('center')}>
          {header.customText}
        </p>
      )}
      <hr />
      {shop && orderInfo.showMerchantInfo && (
        <div className={styles.frame}>
          <b>{shop.name}</b>
          <p>
            联系电话：{shop.phone} | 地址：{shop.city}
          </p>
        </div>
      )}
      <Facts facts={facts} isBeside={orderInfo.layout === 'horizontal'} />
      <Lines table={table} content={content} />
      <p className={styles.total}>
        {total.label}：<b data-color={total.color}>{total.text}</b>
      </p>
      {(footer.showShipper || footer.showReceiver) && (
        <div className={styles.signatures}>
          {footer.showShipper && <span>发货人：{blank}</span>}
          {footer.showReceiver && <span>收货人：{blank}</span>}
        </div>
      )}
      {notes.map(
        (note) =>
          footer[note] && (
            <p key={note} dir="auto" className={styles.note} style={aligned('left')}>
              {footer[note]}
            </p>
          ),
      )}
      {shop && footer.showMerchant && (
        <p className={styles.note}>
          商家：{shop.name} | 地址：{shop.city}
        </p>
      )}
      {footer.showPrintTime && (
        <p className={styles.note} style={aligned(footer.align)}>
          打印时间：{localTimeText().slice(0, 19).replace('T', ' ')}
        </p>
      )}
    </article>
  );
}

/**
 * Lays the facts out either in two lines or one below the other.
 */
function Facts({ facts, isBeside }: { facts: readonly SheetFact[]; isBeside: boolean }) {
  // Beside each other, the facts are split by isBelow and keep their order: a stocktake's five
  // become three above and two below. Otherwise a fact has a line to itself and isBelow plays no
  // part.
  const lines = isBeside ? [false, true].map((below) => facts.filter(({ isBelow = false }) => isBelow === below)) : facts.map((fact) => [fact]);
  return (
    <div className={styles.facts} data-beside={isBeside || undefined}>
      {lines.map((line) => (
        <div key={line[0]?.label}>
          {line.map(({ label, text }) => (
            <p key={label}>
              <span>{label}：</span>
              <bdi>{text}</bdi>
            </p>
          ))}
        </div>
      ))}
    </div>
  );
}

/**
 * Draws the goods as a table whose column widths are recomputed from the columns that remain
 * visible.
 */
function Lines({ table, content: { columns, rows } }: { table: PaperLayout['table']; content: SheetContent }) {
  // The place is noted before the unit column is dropped, because rows still hold the unit.
  // Without units the trade columns keep places 0, 2, 3 and 4, so the quantity is still read from
  // cell 2; the index after filtering would show the unit there.
  const shown = columns.map((column, place) => ({ ...column, place })).filter(({ isUnit }) => table.showUnit || !isUnit);
  // With units the trade shares add up to 7 and the name gets 3/7 of the width; without them the
  // sum is 6 and it gets half.
  const shares = shown.reduce((sum, { share }) => sum + share, 0);
  // The same goods may stand there twice.
  const lines = rows.map((cells, no) => ({ no, cells: cells.map((cell) => (typeof cell === 'string' ? { text: cell, color: undefined } : cell)) }));
  return (
    <table data-ruled={table.showBorder || undefined} style={{ width: `${table.width}%`, fontSize: table.fontSize }}>
      <colgroup>
        {shown.map(({ title, share }) => (
          <col key={title} style={{ width: `${(share / shares) * 100}%` }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          {shown.map(({ title, isFigure }) => (
            <th key={title} data-figure={isFigure || undefined}>
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {lines.map(({ no, cells }) => (
          <tr key={no}>
            {shown.map(({ title, isFigure, place }) => (
              <td key={title} data-figure={isFigure || undefined} data-color={cells[place]?.color}>
                <bdi>{cells[place]?.text}</bdi>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
