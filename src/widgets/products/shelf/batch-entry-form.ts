/*
 * Holds what is typed about a batch and turns it into the data for a purchase line. Quantity,
 * price and shelf life stay text while they are edited and become numbers on saving. The expiry
 * date is derived from the production date and the shelf life, so it follows each change of
 * either. Saving checks everything at once, and fills in the supplier from the source.
 */
import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { expiryDate, ProductBatchService } from '../../../services/products/shelf/product-batch-service';
import { localDateText } from '../../../utils/local-time';
import { realText } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';

export interface BatchSource {
  productName: string;
  quantity: number;
  purchasePrice: number;
  supplierId?: number | null;
  supplierName?: string | null;
}

/** A delivery as it travels with its line of the purchase document, until the goods come in. */
export interface BatchData {
  batch_no: string;
  production_date: string;
  expiry_date: string;
  shelf_life: number;
  quantity: number;
  purchase_price: number | null;
  supplier_id: number | null;
  supplier_name: string | null;
  remark: string | null;
}

/**
 * Both the text a new form starts with and the value reckoned with while the field is empty.
 */
const usualShelfLife = 365;

type Field = 'productionDate' | 'shelfLife' | 'quantity';

export class BatchEntryForm {
  productionDate: Date | null = null;
  shelfLife = String(usualShelfLife);
  quantity: string;
  purchasePrice: string;
  remark = '';
  errors: Readonly<Partial<Record<Field, string>>> = {};

  constructor(private readonly source: BatchSource) {
    this.quantity = realText(source.quantity);
    this.purchasePrice = realText(source.purchasePrice);
    makeAutoObservable<this, 'source'>(this, { source: false }, { deep: false, autoBind: true });
  }

  /** As far as it is known. */
  get expiryDate(): string | null {
    // Null without a production date, and also where the service's expiryDate finds none, as for a
    // shelf life that is far too long.
    return this.productionDate && expiryDate(localDateText(this.productionDate), this.days);
  }

  setProductionDate(day: Date): void {
    this.productionDate = day;
    this.errors = { ...this.errors, productionDate: undefined };
  }

  setShelfLife(text: string): void {
    // Keeps the digits alone, so 'a30天' becomes '30' and the text is either empty or a whole
    // number.
    this.shelfLife = text.replace(/\D/g, '');
  }

  /** The batch with a number of its own; null, and the errors set, where something is missing. */
  save(): BatchData | null {
    // An empty text would give 0 here, so the check below looks at the text first to tell a
    // missing quantity from one that is not positive. Unreadable text gives NaN, which fails the >
    // 0 test as well.
    const quantity = Number(this.quantity);
    this.errors = {
      productionDate: this.productionDate ? undefined : S('batch_entry.no_date'),
      shelfLife: this.shelfLife ? (this.productionDate && !this.expiryDate ? S('batch_entry.too_long') : undefined) : S('batch_entry.no_shelf_life'),
      quantity: this.quantity ? (quantity > 0 ? undefined : S('batch_entry.not_positive')) : S('batch_entry.no_quantity'),
    };
    if (!this.productionDate || Object.values(this.errors).some(Boolean)) return null;
    const { supplierId = null, supplierName = null } = this.source;
    // Number('') is 0, which would record a blank price as free goods; NaN marks it instead and
    // becomes null below.
    const price = this.purchasePrice.trim() ? Number(this.purchasePrice) : Number.NaN;
    // The expiry date cannot be null here, since that case has set the shelf life error and
    // returned. A batch number is drawn only once the checks have passed.
    return {
      batch_no: shared(ProductBatchService).generateBatchNo(),
      production_date: localDateText(this.productionDate),
      expiry_date: this.expiryDate!,
      shelf_life: this.days,
      quantity,
      purchase_price: Number.isNaN(price) ? null : price,
      supplier_id: supplierId,
      supplier_name: supplierName,
      remark: this.remark.trim() || null,
    };
  }

  /**
   * The fallback keeps the expiry preview going while the field is empty; save refuses an empty
   * field before this value could be stored.
   */
  private get days(): number {
    return this.shelfLife ? Number(this.shelfLife) : usualShelfLife;
  }
}
