import { makeAutoObservable, runInAction } from 'mobx';
import type { TextKey } from '../../../l10n/text-keys';
import type { Product } from '../../../models/product';
import { ProductService } from '../../../services/products/product-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { shared } from '../../../utils/registry';
import { NumberEntry } from '../../../widgets/kit/number-entry';
import { GoodsState } from '../../../widgets/wholesale/goods/goods-state';

interface PriceKind {
  label: TextKey;
  /** The till's voice speaks Chinese only. */
  spoken: string;
  /** Goods without one cost what everybody pays. */
  now: (product: Product) => number;
  change: (price: number) => Partial<Product>;
}

const orRetail = (own: number | null, { price }: Product): number => (own && own > 0 ? own : price);

/** In the order of their buttons. */
export const priceKinds = {
  wholesale: { label: 'traders.price_wholesale', spoken: '批发价', now: (product) => orRetail(product.wholesalePrice, product), change: (wholesalePrice) => ({ wholesalePrice }) },
  retail: { label: 'traders.price_retail', spoken: '零售价', now: ({ price }) => price, change: (price) => ({ price }) },
  member: { label: 'traders.price_member', spoken: '会员价', now: (product) => orRetail(product.memberPrice, product), change: (memberPrice) => ({ memberPrice }) },
} as const satisfies Record<string, PriceKind>;

export type PriceKindName = keyof typeof priceKinds;

/** The goods whose prices change during the day, and the new price of one of them. */
export class PricingState {
  readonly goods = new GoodsState();
  readonly price = new NumberEntry();
  kind: PriceKindName = 'retail';
  isSaving = false;
  private productId: number | null = null;

  constructor() {
    makeAutoObservable(this, { goods: false, price: false }, { deep: false, autoBind: true });
  }

  /** As it is by now: others change prices too. */
  get product(): Product | null {
    return this.productId === null ? null : shared(ProductCatalogue).findById(this.productId);
  }

  choose(product: Product | null): void {
    this.productId = product?.id ?? null;
    this.price.clear();
  }

  priceAs(kind: PriceKindName): void {
    this.kind = kind;
    this.price.clear();
  }

  /** Answers whether the price is stored. What is chosen meanwhile stays chosen. */
  async save(): Promise<boolean> {
    const { product, kind, price } = this;
    if (!product || !price.text || this.isSaving) return false;
    this.isSaving = true;
    try {
      return await shared(ProductService).updateProduct({ ...product, ...priceKinds[kind].change(price.value) }, product);
    } finally {
      runInAction(() => (this.isSaving = false));
    }
  }
}
