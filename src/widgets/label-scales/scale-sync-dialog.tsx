/*
 * Lets someone pick scales and products, starts a download and shows how it goes. The ticked
 * scales and the scope live in component state, while progress and outcome come from a
 * ScaleSyncRun whose changes redraw the dialog through observer. The product list on show is
 * either the stored answer or the hand-picked items; it fills the table and the count on the start
 * button. While the run is going, the choices are disabled, a cancel button replaces closing and
 * starting, and the frame gets no close handler.
 */
import { Progress } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { BarcodeScaleDevice, ScalePluItem } from '../../models/label-scale';
import { scaleBrandOf } from '../../services/label-scales/scale-brands';
import { getProductsForSync } from '../../services/label-scales/scale-products';
import { Segments } from '../kit/tabs';
import { Tick } from '../kit/tick';
import { TouchButton } from '../kit/touch-button';
import { useStored } from '../kit/use-stored';
import { type TableColumn, VirtualTable } from '../kit/virtual-table';
import { RefreshIcon, SyncIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './label-scales.module.css';
import { pickScaleProducts } from './pick-scale-products';
import { ScaleSyncRun } from './scale-sync-run';

/**
 * A function rather than a constant, so the titles are looked up at each render instead of once
 * when the module loads. An empty barcode shows as a dash, and a price of 3.5 with the unit kg
 * reads ¥3.50/kg, kept left to right even in a right-to-left language.
 */
const columns = (): TableColumn<ScalePluItem>[] => [
  { key: 'plu', title: 'PLU', width: '64px', cell: ({ plu }) => plu },
  { key: 'name', title: S('settings.barcode_scale_tab_product'), width: '1fr', cell: ({ commodityName }) => commodityName },
  { key: 'barcode', title: S('label_scales.barcode'), width: '140px', cell: ({ barcode }) => barcode || '-' },
  { key: 'price', title: S('label_scales.price'), width: '110px', align: 'end', cell: ({ price, unit }) => <span dir="ltr">{`¥${price.toFixed(2)}/${unit}`}</span> },
];

/** Sends products to scales while somebody watches; it stays open until the run has ended. */
export const ScaleSyncDialog = observer(function ScaleSyncDialog({ devices, close }: { devices: readonly BarcodeScaleDevice[] } & DialogProps<void>) {
  // The initializer makes the run on the first render, so one run with its progress and outcome
  // lasts as long as the dialog is mounted.
  const [run] = useState(() => new ScaleSyncRun());
  // Every scale handed in starts out ticked. Later changes to devices don't reach this set, as the
  // initializer isn't run again.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(() => new Set(devices.map(({ id }) => id)));
  // Null until products have been picked once. The pick outlives a switch back to all products and
  // is handed to the picker the next time.
  const [chosen, setChosen] = useState<readonly ScalePluItem[] | null>(null);
  const [clears, setClears] = useState(false);
  const [scope, setScope] = useState<'all' | 'chosen'>('all');
  const { latest, reload } = useStored(['products', 'product_categories'], getProductsForSync);
  // Until the stored products arrive this is an empty list, which also keeps the start button
  // disabled.
  const products = scope === 'all' ? (latest.answer ?? []) : (chosen ?? []);
  const { isRunning, progress, outcome } = run;
  // Only the library of this maker empties a scale. Where it is missing, the download says so.
  const canClear = devices.some(({ id, brand }) => ticked.has(id) && scaleBrandOf(brand).protocol === 'bailunsi');

  // delete answers false when the id wasn't in the set, and then it is added. The copy matters:
  // React skips the redraw if it gets the same Set back.
  const toggle = (id: string): void => {
    const next = new Set(ticked);
    if (!next.delete(id)) next.add(id);
    setTicked(next);
  };
  // The scope turns to chosen after the picker has answered, so backing out or picking nothing
  // leaves both the scope and an earlier pick as they were.
  const choose = async (value: 'all' | 'chosen'): Promise<void> => {
    if (value === 'all') return setScope('all');
    const picked = await pickScaleProducts(chosen ?? []);
    if (!picked?.length) return;
    setChosen(picked);
    setScope('chosen');
  };
  const start = async (): Promise<void> => {
    // Filtering devices keeps their order, so scales are served as listed and not in the order of
    // ticking.
    const targets = devices.filter(({ id }) => ticked.has(id));
    if (!targets.length) return MessageBar.show(S('label_scales.choose_scale_first'), { kind: 'warning' });
    // Null stands for everything: the run then filters nothing out, rather than being held to the
    // list on show. With 3 products chosen, those 3 are passed.
    await run.start(targets, scope === 'all' ? null : chosen);
  };
  const actions = isRunning ? (
    <TouchButton kind="danger" onClick={run.cancel}>
      {S('label_scales.cancel')}
    </TouchButton>
  ) : (
    <>
      <TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>
      <TouchButton kind="primary" disabled={!products.length} onClick={start}>
        {S('label_scales.start', { count: products.length })}
      </TouchButton>
    </>
  );
  const nothing = (
    <>
      {S('label_scales.list_empty')}
      <br />
      {S('label_scales.list_hint')}
    </>
  );
  return (
    <DialogFrame title={S('label_scales.sync_title')} icon={<SyncIcon size={24} />} width={720} height={680} actions={actions} onClose={isRunning ? undefined : () => close()}>
      <div className={styles.editor}>
        <fieldset className={styles.scope} disabled={isRunning}>
          <b>{S('label_scales.scales')}</b>
          {devices.map(({ id, name, brand, ip, port }) => (
            <button type="button" key={id} role="checkbox" aria-checked={ticked.has(id)} onClick={() => toggle(id)}>
              <Tick isOn={ticked.has(id)} />
              <b>{name}</b>
              <small dir="ltr">{`${brand} | ${ip}:${port}`}</small>
            </button>
          ))}
          <div className={styles.bar}>
            <b>{S('label_scales.scope')}</b>
            <Segments
              label={S('label_scales.scope')}
              choices={[
                { value: 'all', label: S('label_scales.all_products') },
                { value: 'chosen', label: chosen ? S('label_scales.chosen_products', { count: chosen.length }) : S('label_scales.choose_products') },
              ]}
              value={scope}
              onChange={choose}
            />
          </div>
          <button type="button" role="checkbox" aria-checked={clears} disabled={!canClear} onClick={() => setClears(!clears)}>
            <Tick isOn={clears && canClear} />
            {S('label_scales.clear_first')}
          </button>
        </fieldset>
        <header className={styles.bar}>
          <span>
            <b>{S('label_scales.list')}</b>
            {S('label_scales.list_count', { count: products.length })}
          </span>
          <TouchButton size="small" icon={<RefreshIcon size={20} />} busy={latest.isLoading} onClick={reload}>
            {S('common.refresh')}
          </TouchButton>
        </header>
        <div className={styles.table}>
          <VirtualTable columns={columns()} rows={products} rowHeight={44} isLoading={latest.isLoading && !latest.answer} error={latest.answer ? null : latest.error} empty={nothing} />
        </div>
        {isRunning && progress && (
          <div className={styles.progress} role="status">
            <span>
              {progress.message}
              {progress.total > 0 && <b dir="ltr">{`${progress.done} / ${progress.total}`}</b>}
            </span>
            <Progress value={progress.total ? (progress.done / progress.total) * 100 : 0} size="lg" radius="xl" />
          </div>
        )}
        {outcome && (
          <p className={styles.state} data-color={{ done: 'success', failed: 'danger', cancelled: 'warning' }[outcome.kind]} role="status">
            {outcome.text}
          </p>
        )}
      </div>
    </DialogFrame>
  );
});
