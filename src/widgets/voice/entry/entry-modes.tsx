/*
 * Keeps the texts and icons of each mode and turns a spoken line into the short text that lists
 * and questions show. Widgets look their wording up by mode instead of branching on it. summaryOf
 * settles which mode counts for the line, finds its product and asks newPrice or newGoods for the
 * value; when that is null, lackOf words the reason in its place.
 */
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Product } from '../../../models/product';
import { soldUnit } from '../../../services/cart/sold-unit';
import { type EntryMode, newGoods, newPrice, usualUnit, type VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import type { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { realText } from '../../../utils/real-text';
import { BoxIcon, DownloadIcon, EditIcon } from '../../shell/icons';

interface ModeTexts {
  label: TextKey;
  icon: ReactNode;
  /** What to say. */
  hint: TextKey;
  description: TextKey;
  /** Of all lines at once: the button, the question before it and what came of it. */
  batch: TextKey;
  question: TextKey;
  complete: TextKey;
  /** What became of a single one. */
  done: TextKey;
  failed: TextKey;
}

/**
 * Typed by EntryMode, so a further mode does not compile until all its texts stand here.
 */
export const modes: Readonly<Record<EntryMode, ModeTexts>> = {
  create: {
    label: 'dialogs.voice_product.file_mode',
    icon: <BoxIcon size={56} />,
    hint: 'dialogs.voice_product.file_mode_hint',
    description: 'dialogs.voice_product.file_mode_desc',
    batch: 'dialogs.voice_product.batch_import',
    question: 'dialogs.voice_product.confirm_import',
    complete: 'dialogs.voice_product.import_complete',
    done: 'dialogs.voice_product.product_saved',
    failed: 'product_edit_form.save_failed',
  },
  price: {
    label: 'dialogs.voice_product.price_mode',
    icon: <EditIcon size={56} />,
    hint: 'dialogs.voice_product.price_mode_hint',
    description: 'dialogs.voice_product.price_mode_desc',
    batch: 'dialogs.voice_product.batch_price',
    question: 'dialogs.voice_product.confirm_price',
    complete: 'dialogs.voice_product.price_complete',
    done: 'dialogs.voice_product.price_success',
    failed: 'dialogs.voice_product.price_failed',
  },
  stock: {
    label: 'dialogs.voice_product.purchase_mode',
    icon: <DownloadIcon size={56} />,
    hint: 'dialogs.voice_product.purchase_mode_hint',
    description: 'dialogs.voice_product.purchase_mode_desc',
    batch: 'dialogs.voice_product.batch_stock',
    question: 'dialogs.voice_product.confirm_stock',
    complete: 'dialogs.voice_product.stock_complete',
    done: 'dialogs.voice_product.stock_success',
    failed: 'dialogs.voice_product.stock_failed',
  },
};

/** Why a line changes nothing of its product. */
export function lackOf(item: VoiceProductItem, product: Product, mode: EntryMode): string {
  // A quantity of 0 does not count as absent here, while a price of 0 does. Whatever passes both
  // checks is put down to the unit, so call this only after newPrice or newGoods has given null.
  if (mode === 'stock' && item.quantity === null) return S('dialogs.voice_product.quantity_not_specified');
  if (mode === 'price' && !item.price) return S('dialogs.voice_product.no_price');
  return S('dialogs.voice_product.unit_differs', { spoken: item.unit ?? '', unit: soldUnit(product) });
}

/** What a line does, in one line: in the product's own unit, as it will be stored. */
export function summaryOf(entry: VoiceProductEntry, item: VoiceProductItem): string {
  // A line that has been used is described by the mode it was used for, even after the entry has
  // moved on to another.
  const mode = item.usedFor ?? entry.mode;
  const product = entry.productOf(item);
  // Without a product there is no unit to convert to, so the quantity stands as spoken: 3 with 斤
  // gives +3斤.
  if (mode === 'stock' && !product && item.quantity !== null) return `+${realText(item.quantity)}${item.unit ?? ''}`;
  if (mode === 'create' || !product) {
    const price = item.price ? `${realText(item.price)}元/${item.unit ?? usualUnit}` : S('dialogs.voice_product.no_price');
    return [price, item.categoryName ?? item.category].filter(Boolean).join(' | ');
  }
  // The old price comes from before once the line is written, because the product may carry the
  // new one by then: 12 → 10, not 10 → 10.
  if (mode === 'price') {
    const price = newPrice(item, product);
    return `${product.name}: ${price === null ? lackOf(item, product, mode) : `¥${realText(item.before ?? product.price)} → ¥${realText(price)}`}`;
  }
  // Quantity and unit both come from the product that holds the stock, so that they fit each
  // other; the name shown stays that of the product named aloud.
  const stocked = entry.stockedProduct(item) ?? product;
  const quantity = newGoods(item, stocked);
  return `${product.name}: ${quantity === null ? lackOf(item, stocked, mode) : `+${realText(quantity)}${soldUnit(stocked)}`}`;
}
