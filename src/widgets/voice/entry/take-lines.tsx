/*
 * Takes one line or all ready ones and tells the till how it went. Both ways check the right
 * first, pair the mode with its taker and texts, and leave the writing to entry.take. The single
 * way then moves the selection on, while the batch asks beforehand and lists the duplicates
 * afterwards.
 */
import { S } from '../../../l10n/localization-service';
import type { VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import type { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { mayEditProducts } from '../../cart/sell-product';
import { WarningIcon } from '../../shell/icons';
import { confirm, notice } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { modes, summaryOf } from './entry-modes';
import { takers } from './take-items';
import styles from './voice-product.module.css';

/** New goods are for everybody; those that the shop has are changed by whoever may. */
const mayTake = ({ mode }: VoiceProductEntry): boolean => mode === 'create' || mayEditProducts();

/** Writes the price or the goods of one line, and goes on to the next. */
export async function takeOne(entry: VoiceProductEntry, item: VoiceProductItem): Promise<void> {
  // Without the right, nothing is written and the line stays pending.
  if (!mayTake(entry)) return;
  const { mode } = entry;
  const { done, failed } = modes[mode];
  const result = await entry.take([item], takers[mode](entry));
  // Null means that another take is still under way; that call reports its own result.
  if (!result) return;
  // The message is looked up by id in the entry, since the item passed in may be the state from
  // before the write. The selection stays on the failed line.
  if (result.fail) return CenteredToast.error(`${S(failed)}: ${entry.items.find(({ id }) => id === item.id)?.errorMessage ?? ''}`);
  CenteredToast.success(`${entry.productOf(item)?.name ?? item.name} ${S(done)}`);
  entry.selectNextPending();
}

export async function takeAll(entry: VoiceProductEntry): Promise<void> {
  if (!mayTake(entry)) return;
  // Mode and ready lines are read once, before the question, and the same ones are written after
  // it. Someone who confirms three new prices gets those three, even if the mode changes while the
  // dialog is open.
  const { mode, ready } = entry;
  const { batch, question, complete } = modes[mode];
  const content = (
    <>
      {S(question, { count: ready.length })}
      {mode === 'create' && <p>{S('dialogs.voice_product.plu_hint')}</p>}
      <Lines items={ready} textOf={(item) => (mode === 'create' ? `${item.name}: ${summaryOf(entry, item)}` : summaryOf(entry, item))} />
    </>
  );
  if (!(await confirm({ title: S(batch), content }))) return;
  const result = await entry.take(ready, takers[mode](entry));
  if (!result) return;
  // One failure is enough for a warning; the counts of both kinds fill the text.
  CenteredToast.show(S(complete, { ...result }), result.fail ? 'warning' : 'success');
  // Those that an earlier run left there have been told.
  const known = entry.items.filter((item) => item.isKnown && ready.some(({ id }) => id === item.id));
  if (!known.length) return;
  const told = (
    <>
      {S('dialogs.voice_product.duplicate_not_imported', { count: known.length })}
      <Lines items={known} textOf={({ name, errorMessage }) => `${name}: ${errorMessage}`} />
    </>
  );
  await notice({ title: S('dialogs.voice_product.some_duplicate'), icon: <WarningIcon size={28} />, content: told });
}

/**
 * Serves both the question before and the notice after, which differ only in the text for each
 * line.
 */
const Lines = ({ items, textOf }: { items: readonly VoiceProductItem[]; textOf: (item: VoiceProductItem) => string }) => (
  <ul className={styles.lines}>
    {items.map((item) => (
      <li key={item.id}>{textOf(item)}</li>
    ))}
  </ul>
);
