/*
 * Draws the page where a shop's goods are listed, searched, filtered, changed in batches and,
 * through panels, added to. One Goods object, made when the screen mounts, goes to the search
 * field, the filters, the batch buttons and the list, so they read and change the same filter and
 * ticks. The panel state decides what fills the content area: null shows the list, a name loads
 * that panel. The bar stays mounted above either, and the search field is handed the closing of
 * the panel, so that a search can lead back to the list.
 */
import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Category } from '../../models/category';
import type { PosRights } from '../../models/pos-rights';
import { ProductBatch } from '../../services/products/batch-edit';
import { readCategories } from '../../services/products/categories-and-units';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { JobProgress } from '../../widgets/kit/job-progress';
import { ListFrame } from '../../widgets/kit/list-frame';
import { Notice } from '../../widgets/kit/notice';
import { Pager } from '../../widgets/kit/pager';
import { BarGap, SearchField, SectionBar, SectionButton } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { useStage } from '../../widgets/kit/use-stage';
import { useStored } from '../../widgets/kit/use-stored';
import { VirtualKeyboardManager } from '../../widgets/kit/virtual-keyboard';
import { BoxIcon, SearchIcon } from '../../widgets/shell/icons';
import { leaveField } from '../../widgets/shell/keys/text-field';
import { usePageShown } from '../../widgets/shell/layers/page-shown';
import { LazyView } from '../shell/lazy-view';
import { productColumns } from './columns';
import { categoryName, Filters, kindNames, supplierName } from './filters';
import { everything, Goods } from './goods';
import type { PanelName } from './panels';
import { deleteTicked } from './product-actions';
import styles from './products.module.css';

/**
 * A button of the bar that opens a panel. The product list has no entry of this kind, as its
 * button only sets the panel back to null.
 */
interface Section {
  panel: PanelName;
  label: TextKey;
  /** The action that opens it, and what whoever may not do it lacks. */
  right: readonly [action: PosRights['products'], name: TextKey];
}

/**
 * The order here is the order of the buttons. Units, practice and spec hang on the same edit
 * right, so they are allowed or forbidden together.
 */
const sections: readonly Section[] = [
  { panel: 'add', label: 'product_management.add_product', right: ['add', 'rights.add_product'] },
  { panel: 'import', label: 'product_management.batch_import', right: ['import_export', 'rights.import_products'] },
  { panel: 'categories', label: 'product_management.category_management', right: ['category', 'rights.edit_categories'] },
  { panel: 'units', label: 'product_management.unit_management', right: ['edit', 'rights.edit_product'] },
  { panel: 'practice', label: 'product_management.add_practice', right: ['edit', 'rights.edit_product'] },
  { panel: 'spec', label: 'product_management.add_spec', right: ['edit', 'rights.edit_product'] },
];

/**
 * Imported on demand, so the code of the panels is not loaded with the screen. All sections share
 * this one module, so once it is loaded, opening another panel needs no further download.
 */
const loadPanel = async () => (await import('./panels')).ProductPanel;

/**
 * Asks the service at each call and keeps nothing. The section buttons use it once for their look
 * and once more at the click, so a right that changed in between still counts.
 */
const may = (action: PosRights['products']): boolean => shared(PermissionService).hasPosPermission('products', action);

/**
 * One constant array in place of a new [] per render: until the categories are there, the observed
 * children get the same reference and are not redrawn because of it.
 */
const noCategories: readonly Category[] = [];

/** The goods of the shop: found, changed one by one or together, and added. */
export const ProductManagementScreen = observer(function ProductManagementScreen() {
  // Passed as a function, so that later renders do not construct a further Goods only to throw it
  // away.
  const [goods] = useState(() => new Goods());
  const [panel, setPanel] = useState<PanelName | null>(null);
  const { latest } = useStored(['product_categories'], readCategories);
  const categories = latest.answer ?? noCategories;
  const page = useRef<HTMLDivElement>(null);
  // All of it at once would hold up a frame.
  const stage = useStage(2);
  // Following begins here and is ended by the returned function, which also hides the keyboard.
  // This is kept apart from the disposal below, which waits until the screen unmounts.
  usePageShown(() => {
    const stopFollowing = goods.follow();
    return () => {
      stopFollowing();
      VirtualKeyboardManager.hide();
    };
  });
  // The effect does nothing on mount; its inner function is the cleanup that disposes of the
  // goods.
  useEffect(() => () => goods.dispose(), [goods]);
  const close = (): void => setPanel(null);
  const open = (panel: PanelName): void => {
    // The search field stays mounted above the content, so exchanging the content alone would not
    // take the focus from it.
    leaveField();
    setPanel(panel);
  };
  // A forbidden section button still reacts to a click, to name the right that is missing. The
  // list waits for a stage above 0 and the filters for one above 1, while an opened panel waits
  // for neither. The key on LazyView has React mount a new one when one panel follows another, so
  // no state is carried over.
  return (
    <div ref={page} className={styles.page}>
      <SectionBar>
        <Search goods={goods} isCovered={panel !== null} onSearch={close} />
        <SectionButton isHere={panel === null} onClick={close}>
          {S('product_management.product_list')}
        </SectionButton>
        {sections.map(({ panel: name, label, right: [action, right] }) => (
          <SectionButton key={name} isHere={panel === name} isForbidden={!may(action)} onClick={() => (may(action) ? open(name) : tillMessages.noPermission(right))}>
            {S(label)}
          </SectionButton>
        ))}
        <BatchButtons goods={goods} categories={categories} />
        <BarGap />
        {stage > 1 && <Filters goods={goods} categories={categories} />}
      </SectionBar>
      <BatchProgress />
      <div className={styles.content}>{panel ? <LazyView key={panel} load={loadPanel} args={{ panel, close }} /> : stage > 0 && <List goods={goods} categories={categories} page={page} />}</div>
    </div>
  );
});

/**
 * The filter text is read in this small observer and not in the screen, so typing does not redraw
 * the whole page for the field's sake.
 */
const Search = observer(function Search({ goods: { list }, ...rest }: { goods: Goods; isCovered: boolean; onSearch: () => void }) {
  return <SearchField value={list.filter.text} placeholder={S('product_management.search_placeholder')} onChange={(text) => void list.ask({ text })} {...rest} />;
});

interface PartProps {
  goods: Goods;
  categories: readonly Category[];
}

const BatchButtons = observer(function BatchButtons({ goods, categories }: PartProps) {
  // True without a tick, and also while a batch job runs, so that no second one is started from
  // these buttons on top of it.
  const rests = !goods.list.ticked.size || shared(ProductBatch).job.isRunning;
  const edit = async (): Promise<void> => (await import('./batch-edit-dialog')).editTicked(goods, categories);
  return (
    <>
      <SectionButton disabled={rests} isForbidden={!may('edit')} onClick={edit}>
        {S('product_management.batch_edit')}
      </SectionButton>
      <SectionButton disabled={rests} isForbidden={!may('delete')} onClick={() => deleteTicked(goods)}>
        {S('product_management.batch_delete')}
      </SectionButton>
    </>
  );
});

/**
 * The job belongs to the shared ProductBatch and not to this screen, so one that was already
 * running when the screen mounted is shown as well.
 */
const BatchProgress = observer(function BatchProgress() {
  const { job, isDeletion } = shared(ProductBatch);
  if (!job.isRunning) return null;
  return (
    <div className={styles.job}>
      <JobProgress job={job} title={S(isDeletion ? 'product_management.deleting' : 'product_management.batch_editing')} />
    </div>
  );
});

const List = observer(function List({ goods, categories, page }: PartProps & { page: RefObject<HTMLElement | null> }) {
  const { list } = goods;
  // Others would have every row drawn anew.
  const [columns] = useState(() => computed(() => productColumns(goods)));
  // Reading columns.get() inside the observer keeps the computed value cached between renders. The
  // quick search button takes the first input in the page element, so it relies on the search
  // field standing before every other input there.
  return (
    <ListFrame
      list={list}
      columns={columns.get()}
      rowHeight={88}
      hasTicks
      empty={<Nothing goods={goods} categories={categories} />}
      pager={
        <Pager list={list}>
          <TouchButton size="small" kind="primary" icon={<SearchIcon size={20} />} onClick={() => VirtualKeyboardManager.show(page.current!.querySelector('input')!)}>
            {S('product_management.quick_search')}
          </TouchButton>
        </Pager>
      }
    />
  );
});

/** Says which filters leave nothing. */
const Nothing = observer(function Nothing({ goods: { list, count }, categories }: PartProps) {
  const { text, category, kind, supplier } = list.filter;
  // Filters that are not set give false or an empty text, which filter(Boolean) drops below. With
  // 40 goods, the text " tea " and nothing else set, two lines remain: the sum of 40 and the one
  // for "tea".
  const lines = [
    S('product_management.sum_all', { count }),
    category !== null && S('product_management.sum_category', { name: categoryName(categories, category) }),
    kind !== 'all' && S('product_management.sum_type', { name: S(kindNames[kind]) }),
    supplier !== null && S('product_management.sum_supplier', { name: supplierName(supplier) }),
    text.trim() && S('product_management.sum_text', { text: text.trim() }),
  ];
  // The supplier stands after the spread and so outlives the reset of the other filters.
  const showAll = (): Promise<void> => list.ask({ ...everything, supplier });
  // The count is that of the goods, not of the matches: 0 means that the shop has none, so the
  // title says this and no button offers to show them all.
  return (
    <Notice
      icon={<BoxIcon size={44} />}
      title={S(count ? 'product_management.no_matching_products' : 'product_management.no_products')}
      action={
        count > 0 && (
          <TouchButton kind="primary" onClick={showAll}>
            {S('product_management.show_all_products')}
          </TouchButton>
        )
      }
    >
      <span className={styles.summary}>{lines.filter(Boolean).join('\n')}</span>
    </Notice>
  );
});
