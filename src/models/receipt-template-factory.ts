/*
 * Turns short layout descriptions into whole receipt templates, both the ones a shop begins with
 * and new ones of its own. `make` runs each description through `forEachElement`, so a template
 * has a config for every receipt element, including those that don't print. Each call builds a new
 * object.
 */
import { type FontSize, forEachElement, type ReceiptElement, type ReceiptTemplateModel } from './receipt-template-model';

const usual = new Set<ReceiptElement>([
  'storeName', 'orderNumber', 'orderTime', 'productList', 'productSpec', 'productCount', 'payableAmount', 'paidAmount', 'changeAmount', 'paymentMethod', 'customText',
]);

interface Layout {
  id: string;
  name: string;
  isDefault?: boolean;
  /** What prints besides the usual. */
  more: readonly ReceiptElement[];
  /**
   * Becomes the `customValue` of `customText` alone; the other elements get null there.
   */
  text: string;
  sizes: Partial<Record<ReceiptElement, FontSize>>;
}

/**
 * In template C, for example, `totalAmount` is in neither `usual` nor `more`, so it is present but
 * disabled, while `payableAmount` is enabled at 'normal' because `sizes` doesn't name it.
 */
const make = ({ id, name, isDefault = false, more, text, sizes }: Layout): ReceiptTemplateModel => ({
  id,
  name,
  isDefault,
  ...forEachElement((element) => ({
    enabled: usual.has(element) || more.includes(element),
    fontSize: sizes[element] ?? 'normal',
    customValue: element === 'customText' ? text : null,
    imagePath: null,
  })),
});

/**
 * Used by template A and by custom templates alike: a change here alters both.
 */
const full: Pick<Layout, 'more' | 'text' | 'sizes'> = {
  more: ['cashierName', 'totalAmount', 'discount', 'memberPhone', 'memberPoints', 'memberPointsEarned', 'memberBalance'],
  text: 'Welcome back!',
  sizes: { ticketName: 'large', storeName: 'medium' },
};

/** The layouts that every shop begins with: A tells everything, C the least. */
export const ReceiptTemplateFactory = {
  createDefaultTemplateA: (): ReceiptTemplateModel => make({ id: 'default_a', name: 'Template A', isDefault: true, ...full }),

  createDefaultTemplateB: (): ReceiptTemplateModel =>
    make({ id: 'default_b', name: 'Template B', more: ['totalAmount', 'memberPhone'], text: 'Thank you!', sizes: { ticketName: 'large', storeName: 'medium' } }),

  createDefaultTemplateC: (): ReceiptTemplateModel => make({ id: 'default_c', name: 'Template C', more: [], text: 'Thank you!', sizes: { ticketName: 'medium' } }),

  getDefaultTemplates: (): ReceiptTemplateModel[] => [
    ReceiptTemplateFactory.createDefaultTemplateA(),
    ReceiptTemplateFactory.createDefaultTemplateB(),
    ReceiptTemplateFactory.createDefaultTemplateC(),
  ],

  // Leaves `isDefault` at false. The caller must supply an id that is not taken, as none is
  // checked here.
  createCustomTemplate: (id: string, name: string): ReceiptTemplateModel => make({ id, name, ...full }),
};
