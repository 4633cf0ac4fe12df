/*
 * Lays out the dialog in which goods are found, ticked and ordered, and from which their tags are
 * printed. One ShelfLabelState is made for each opening and shared by all columns, which talk to
 * each other only through it: filters and documents decide the goods, ticks and scans turn goods
 * into orders, and the print button sends these off. Closing the dialog disposes the state, and
 * its orders go with it.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { ScreenSize } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { SearchField } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { type TableColumn, VirtualTable } from '../../widgets/kit/virtual-table';
import { TagIcon } from '../../widgets/labels/icons';
import { PrinterIcon } from '../../widgets/shell/icons';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import type { Product } from '../../models/product';
import { DocumentList } from './document-list';
import { FilterColumn } from './filter-column';
import { OrderColumn } from './order-column';
import styles from './shelf-label-print-screen.module.css';
import { ShelfLabelState } from './shelf-label-state';

/**
 * The upper bound is applied last, so it wins if the two should ever cross.
 */
const between = (least: number, value: number, most: number): number => Math.min(most, Math.max(least, value));

/** Where goods are gathered whose shelves need new tags. */
export const ShelfLabelPrintScreen = observer(function ShelfLabelPrintScreen({ close }: DialogProps<void>) {
  const [state] = useState(() => new ShelfLabelState());
  // Returns dispose as the cleanup and does not call it here. It can be handed over bare because
  // the state binds its methods to itself.
  useEffect(() => state.dispose, [state]);
  const { documentSource, orders, tagCount, isPrinting } = state;
  // The search field is left out with a document source, where text picks no product. Scanned
  // codes do not need it: the frame hands them to state.search in both modes.
  const title = (
    <div className={styles.title}>
      {S('shelf_label.title')}
      {!documentSource && <SearchField autoFocus value={state.text} placeholder={S('shelf_label.search_hint')} onChange={state.type} onSearch={state.searchTyped} takesCodes={false} />}
    </div>
  );
  // The first count is of the goods in sight, the one on the print button of the tags: two
  // products with 2 and 3 tags give 5.
  const actions = (
    <>
      <span className={styles.count}>{S('shelf_label.product_count', { count: state.goods.length })}</span>
      <TouchButton onClick={() => close()}>{S('shelf_label.close')}</TouchButton>
      <TouchButton kind="go" icon={<PrinterIcon />} busy={isPrinting} disabled={!orders.length} onClick={state.print}>
        {isPrinting ? S('shelf_label.printing') : `${S('shelf_label.start_print')} (${tagCount})`}
      </TouchButton>
    </>
  );
  // A window 1280 wide gives 976, since 70 percent, 896, is below the least width; one 800 wide
  // gives 752, which leaves 48 free; one 1600 wide stops at 1000. A height of 800 gives 600.
  return (
    <DialogFrame title={title} icon={<TagIcon size={26} />} width={between(Math.min(976, innerWidth - 48), innerWidth * 0.7, 1000)} height={between(500, innerHeight * 0.75, 700)} actions={actions} scans={(code) => void state.search(code)} onClose={() => close()}>
      <div className={styles.columns} data-documents={documentSource !== null || undefined}>
        <FilterColumn state={state} />
        {documentSource && <DocumentList state={state} source={documentSource} />}
        <GoodsList state={state} />
        <OrderColumn state={state} />
      </div>
    </DialogFrame>
  );
});

/** Beside the documents, and on an upright tablet, there is no room for a column of barcodes: they stand below the names. */
const columnsOf = (isNarrow: boolean): readonly TableColumn<Product>[] => [
  {
    key: 'name',
    title: S('shelf_label.product_name'),
    width: 'minmax(0, 1fr)',
    // When narrow, the barcode takes the place of the unit, which is then not shown at all.
    cell: ({ name, unit, barcode }) => (
      <span className={styles.name}>
        <b>{name}</b>
        <small>{isNarrow ? barcode || '-' : unit}</small>
      </span>
    ),
  },
  { key: 'price', title: S('shelf_label.price'), width: '84px', align: 'end', cell: ({ price }) => <bdi>¥{price.toFixed(2)}</bdi> },
  ...(isNarrow ? [] : [{ key: 'barcode', title: S('shelf_label.barcode'), width: '152px', cell: ({ barcode }: Product) => barcode || '-' }]),
];

/**
 * Ticks are only a preselection kept in the state; the footer button turns them into orders of one
 * tag each. A click on a row flips its tick, just as its box does.
 */
const GoodsList = observer(function GoodsList({ state }: { state: ShelfLabelState }) {
  const { documentSource, document, goods, ticked } = state;
  // Set only while a document source is chosen and no document is open; otherwise it is null or
  // false, and the table falls back to the text for no products.
  const hint = documentSource && !document && S('shelf_label.select_doc_hint', { type: S(documentSource === 'stock_in' ? 'shelf_label.inbound_order' : 'shelf_label.purchase_order') });
  // The table's retry reads the document's goods again. That is enough, because state.error is
  // null unless a document is open.
  return (
    <section className={styles.goods}>
      <VirtualTable
        columns={columnsOf(documentSource !== null || shared(ScreenSize).width < 900)}
        rows={goods}
        rowHeight={56}
        isLoading={state.isLoading}
        error={state.error}
        onRetry={state.loadDocumentGoods}
        empty={hint || S('shelf_label.no_products')}
        ticks={{ isTicked: state.isTicked, isAllTicked: state.isAllTicked, tick: state.tick }}
        onRowClick={(product) => state.tick([product], !state.isTicked(product))}
      />
      <footer>
        {S('shelf_label.selected_count', { count: ticked.size })}
        <TouchButton kind="primary" size="small" disabled={!ticked.size || state.isPrinting} onClick={state.addTicked}>
          {S('shelf_label.add')}
        </TouchButton>
      </footer>
    </section>
  );
});
