import type { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { shopName } from '../printing/shop-name';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { LongJob } from '../shell/long-job';
import { shelfTagFields } from './label-data';
import { LabelPrintHelper, labelRow } from './label-print-helper';
import { LabelTemplateService } from './label-template-service';

/** How many tags a product is to get. */
export interface TagOrder {
  product: Product;
  count: number;
}

/** The tags that are being printed. They go on when whoever ordered them has left. */
export const tagJob = (): LongJob<Product> => shared(LongJob<Product>, 'shelf tags');

/**
 * Prints all of them, one after another, each with what the shop asks for its goods by then. Answers how it went: null
 * where no template is set up, undefined where others are being printed, or the login has ended.
 */
export async function printShelfTags(orders: readonly TagOrder[]): Promise<{ printed: number; failed: number } | null | undefined> {
  await shared(LabelPrintHelper).initialize();
  const template = shared(LabelTemplateService).getDefaultTemplate('shelfTag');
  if (!template) return null;
  const storeName = await shopName();
  const job = tagJob();
  const tags = orders.flatMap(({ product, count }) => Array<Product>(count).fill(product));
  const inRow = labelRow();
  const isDone = await job.start(tags, async ([listed]) => {
    const product = shared(ProductCatalogue).findById(listed!.id!) ?? listed!;
    const result = await inRow(() => shared(LabelPrintHelper).printProductLabel(shelfTagFields(product, storeName), { templateId: template.id }));
    return result.success ? [] : [{ item: product, reason: result.message }];
  });
  return isDone ? { printed: job.succeeded, failed: job.failures.length } : undefined;
}
