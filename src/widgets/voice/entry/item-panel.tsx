/*
 * Decides what stands beside the list for the chosen line: a description, a note that it is done,
 * the panel for known goods or a form for new ones. proposalOf fills the form from the line, and
 * lineOf carries each edit back, so that a batch takes what was typed. The form stores the product
 * itself; the line is then only marked as used.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { usualUnit, type VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import type { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { Notice } from '../../kit/notice';
import { ProductEditForm } from '../../products/form/product-edit-form';
import type { ProductEntry } from '../../products/form/product-entry';
import { CheckCircleIcon } from '../../shell/icons';
import { ChangePanel } from './change-panel';
import { modes } from './entry-modes';
import { TouchedForm } from './touched-form';

/** The line that is chosen: a form for new goods, or what changes of those that the shop has. */
export const ItemPanel = observer(function ItemPanel({ entry, leave }: { entry: VoiceProductEntry; leave: () => void }) {
  const { selected, mode } = entry;
  if (!selected) {
    return (
      <Notice icon={modes[mode].icon} title={S('dialogs.voice_product.waiting_recognition')}>
        {S(modes[mode].description)}
      </Notice>
    );
  }
  const { usedFor } = selected;
  // A line used for new goods is done in every mode. One used for a price shows the note in stock
  // mode, but in price mode it still gets the change panel.
  if (usedFor && (usedFor === 'create' || usedFor !== mode)) {
    return (
      <Notice icon={<CheckCircleIcon size={56} />} title={selected.name}>
        {S(modes[usedFor].done)}
      </Notice>
    );
  }
  if (mode !== 'create') return <ChangePanel entry={entry} item={selected} />;
  // The key mounts a fresh form for each line; without it, fields of the last line could stay when
  // another is chosen.
  return <NewGoods key={selected.id} entry={entry} item={selected} leave={leave} />;
});

const NewGoods = observer(function NewGoods({ entry, item, leave }: { entry: VoiceProductEntry; item: VoiceProductItem; leave: () => void }) {
  // Both ways of saving come here, so each goes on to the next pending line instead of leaving. An
  // error or isKnown from an earlier failed batch is cleared along with the status.
  const goOn = (): void => {
    entry.change(item.id, { status: 'success', usedFor: 'create', errorMessage: null, isKnown: false });
    entry.selectNextPending();
  };
  return (
    <TouchedForm onTouch={entry.touch} inert={entry.isImporting}>
      <ProductEditForm product={proposalOf(item)} onChange={(changes) => entry.change(item.id, lineOf(changes))} during={(saving) => void entry.alone(() => saving)} onCancel={leave} onSaved={goOn} onSavedAndContinue={goOn} />
    </TouchedForm>
  );
});

/** What a change in the form says of its line, from which all lines are taken together. */
const lineOf = ({ name, price, unit, category, stock }: Partial<ProductEntry>): Partial<VoiceProductItem> => ({
  ...(name !== undefined && { name: name.trim() }),
  ...(price !== undefined && { price: Number(price) || 0 }),
  ...(unit !== undefined && { unit, priceUnit: unit }),
  ...(category !== undefined && { categoryId: category?.id ?? null, categoryName: category?.name ?? null }),
  ...(stock !== undefined && { quantity: Number(stock) || null }),
});

/**
 * An empty category counts as none, and a null quantity becomes a stock of 0. On the way back,
 * lineOf turns a stock of 0 into a null quantity.
 */
const proposalOf = ({ name, price, unit, categoryId, categoryName, category, quantity }: VoiceProductItem): Product =>
  Product.create({ name, price, unit: unit ?? usualUnit, categoryId, categoryName: categoryName ?? (category || null), stock: quantity ?? 0, status: 1 });
