/*
 * Draws the search field, the day buttons, the tabs and the refresh button that decide what is
 * listed. No choice is kept here: the controls read their values from the state and call its
 * methods, which load the list. A scanned code comes either through the layer's rule or as keys in
 * the field ended by Enter, and both ways lead to `state.scan`.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { Tabs } from '../../widgets/kit/tabs';
import { TouchButton } from '../../widgets/kit/touch-button';
import { RefreshIcon } from '../../widgets/shell/icons';
import { KeyPace } from '../../widgets/shell/keys/key-pace';
import { useLayerRules } from '../../widgets/shell/keys/keyboard';
import { ask } from '../../widgets/shell/layers/navigator';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import { type DayPreset, daysText } from './order-days';
import styles from './order-filters.module.css';
import type { OrderManagementState, OrderTab } from './order-management-state';

/** Which orders are listed. */
export const OrderFilters = observer(function OrderFilters({ state }: { state: OrderManagementState }) {
  // Handed over without a wrapper, as are `search`, `chooseTab` and `refresh` below. That works
  // only because the state binds its methods to itself.
  useLayerRules({ scans: state.scan });
  // The dialog's code is fetched when it is first asked for. Closing it without an answer changes
  // nothing; otherwise the days and the preset 'custom' are set together, since each load works
  // out the days from both.
  const chooseRange = async () => {
    const { DateRangeDialog } = await import('./date-range-dialog');
    const days = await ask(DateRangeDialog, { days: state.days });
    if (days) state.chooseDays('custom', days);
  };
  // Without a `choose` of its own, a button passes only its preset, and the state derives the days
  // while loading. The custom button brings `chooseRange`, so pressing it again opens the dialog
  // even while it is the chosen one.
  const day = (preset: DayPreset, label: string, choose = () => state.chooseDays(preset)) => (
    <TouchButton size="small" kind={state.preset === preset ? 'danger' : 'plain'} aria-pressed={state.preset === preset} onClick={choose}>
      {label}
    </TouchButton>
  );
  // Enter that only confirms a composition of the input method must not start a search. When the
  // keys came from a scanner, the text goes to `scan`, which drops the order chosen before;
  // otherwise `search` may keep it.
  return (
    <>
      <div className={styles.search}>
        <input
          ref={allowSystemKeyboard}
          type="search"
          data-codes
          placeholder={S('order_management.search_placeholder')}
          aria-label={S('order_management.search_placeholder')}
          value={state.searchText}
          onChange={({ target }) => state.typeSearch(target.value)}
          onKeyDown={({ key, currentTarget, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && (shared(KeyPace).isScanning ? state.scan(currentTarget.value) : state.search())}
        />
        <TouchButton size="small" kind="primary" onClick={state.search}>
          {S('order_management.search_btn')}
        </TouchButton>
        <span className={styles.days}>
          {day('today', S('order_facts.today'))}
          {day('yesterday', S('order_facts.yesterday'))}
          {day('custom', daysText(state.days), chooseRange)}
        </span>
      </div>
      <div className={styles.tabs}>
        <Tabs choices={tabs(state.exceptionCount)} value={state.tab} onChange={state.chooseTab} />
        <TouchButton kind="quiet" icon={<RefreshIcon size={22} />} aria-label={S('common.refresh')} onClick={state.refresh} />
      </div>
    </>
  );
});

/**
 * A function and not a constant, so that the texts and the count are those of the current render.
 * The badge is absent at 0, shows 99 as it is and turns to 99+ from 100 on.
 */
const tabs = (exceptions: number): { value: OrderTab; label: ReactNode }[] => [
  { value: 'all', label: S('order_management.filter_all') },
  { value: 'paid', label: S('order_management.filter_paid') },
  { value: 'refunded', label: S('order_management.filter_refunded') },
  { value: 'miniprogram', label: S('order_management.filter_miniprogram') },
  {
    value: 'exception',
    label: (
      <>
        {S('order_management.filter_exception')}
        {exceptions > 0 && <b className={styles.badge}>{exceptions > 99 ? '99+' : exceptions}</b>}
      </>
    ),
  },
];
