import { database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { integer, type JsonRecord, real, text } from '../../../models/read-json';
import { type LineHere, linesHere } from '../../../services/inventory/goods-in';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { makeGoods, productWith } from '../../../services/inventory/make-goods';
import { ServerStock } from '../../../services/inventory/server-stock';
import { partOfCentFault } from '../../../services/products/product-prices';
import { objectOf, objectsOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { Latest } from '../../kit/latest';
import type { DocumentForm, FormRule } from '../documents/document-form';
import { type FormLine, isMistyped, ownLine, ownPickedLine, priceText, soFar, storedLine } from '../documents/form-line';
import { dayOf } from '../documents/document-head';
import { newGoods } from '../documents/new-goods';
import type { Trader } from '../parties/party-field';
import { askApproval } from './ask-approval';
import type { Operator } from './operators';
import { supplierOf } from './return-form';

export interface InboundHead {
  supplier: Trader | null;
  date: string;
  operator: Operator | null;
  remark: string;
  status: 'draft' | 'approved';
}

/** `price` is what the shop pays. */
export interface InboundLine extends FormLine {
  /** What customers pay, as it was typed. */
  retailPrice: string;
  /** The same before anybody changed it here: only a changed one is written. */
  retailBefore: string;
  /** Dates of these goods, as the batch dialog gives them. */
  batch: JsonRecord | null;
}

export type InboundForm = DocumentForm<InboundHead, InboundLine>;

/** What the chosen supplier took last for each product: it is offered for lines that are added from then on. */
export class SupplierPrices {
  private latest = new Latest<ReadonlyMap<number, number>>();

  /** Those of the former supplier go at once, whatever becomes of the question. */
  ask(supplierId: number): Promise<void> {
    this.dispose();
    this.latest = new Latest();
    return this.latest.ask(() => shared(InventoryService).supplierHistoryPrices(supplierId));
  }

  of(productId: number | null): number | undefined {
    return this.latest.answer?.get(productId ?? 0);
  }

  dispose(): void {
    this.latest.dispose();
  }
}

const priced = (line: FormLine, retailPrice: number): InboundLine => ({ ...line, retailPrice: priceText(retailPrice), retailBefore: priceText(retailPrice), batch: null });

const isPriced = ({ retailPrice, retailBefore }: InboundLine): boolean => soFar(retailPrice) !== soFar(retailBefore);

/** Goods that a supplier has brought. */
export const inboundRule = (prices: SupplierPrices): FormRule<InboundHead, InboundLine> => {
  const ofProduct: FormRule<InboundHead, InboundLine>['ofProduct'] = (product, code) => priced(ownLine(product, code, prices.of(product.id) ?? product.costPrice ?? 0), product.price);
  return {
    type: 'purchase_inbound',
    head: (record) => ({ supplier: supplierOf(record), date: dayOf(record?.inbound_date), operator: operatorOf(record), remark: text(record?.remark) ?? '', status: 'draft' }),
    ofStored: (line) => priced(storedLine(line), 0),
    complete,
    ofProduct,
    ofPicked: (product) => priced(ownPickedLine(product, prices.of(product.productId) ?? product.costPrice), product.retailPrice),
    async ofUnknown(code, isOpen) {
      // Off sale, but no stranger.
      const known = await productWith(code);
      if (known) return ofProduct(known, code);
      const goods = await newGoods(code, S('documents.inbound.found'), isOpen);
      return goods && priced(goods, goods.knownPrice);
    },
    get picking() {
      return S('documents.inbound.pick');
    },
    // A supplier's labels have his own numbers.
    ignoresLabels: true,
    emptyQuantity: 0,
    fault({ head, lines }) {
      if (!head.supplier?.name) return S('documents.supplier_missing');
      if (!lines.length) return S('documents.inbound.missing');
      const unnamed = lines.find(({ productId, name }) => productId === null && !name.trim());
      if (unnamed) return `${S('inventory.enter_product_name')}: ${unnamed.barcode}`;
      const unreadable = lines.find(({ retailPrice }) => isMistyped(retailPrice));
      if (unreadable) return S('inventory.line_unreadable', { name: unreadable.name || unreadable.barcode });
      const tiny = lines.find((line) => (line.productId === null || isPriced(line)) && partOfCentFault(soFar(line.retailPrice)));
      if (tiny) return `${tiny.name || tiny.barcode}: ${S('product.part_of_cent')}`;
      // Every till would give it away.
      const free = lines.find(({ productId, retailPrice }) => productId === null && !(soFar(retailPrice) > 0));
      return free ? S('inventory.sale_price_missing', { name: free.name }) : null;
    },
    ask: askApproval,
    prepare,
    body,
    here: ({ lines }) => ({ lines: lines.map((line): LineHere => ({ ...(isPriced(line) && { retail_price: soFar(line.retailPrice) }), ...(line.batch && { batch_data: line.batch }) })) }),
    saved: ({ head }) => (head.status === 'approved' ? S('documents.inbound.approved') : S('documents.inbound.saved')),
  };
};

function operatorOf(record: JsonRecord | null): Operator | null {
  const id = integer(record?.operator_id);
  return id === null ? null : { id, name: text(record!.operator_name) ?? '' };
}

/** The server keeps neither the sale prices nor the batches of a draft; `here` has them where it was sent and did not arrive. */
async function complete(lines: readonly InboundLine[], { id, here }: JsonRecord): Promise<readonly InboundLine[]> {
  const ids = lines.flatMap(({ productId }) => productId ?? []);
  const products = await database().query<{ id: number; price: number | null }>(`SELECT id, retail_price AS price FROM products WHERE id IN (${places(ids)})`, ids);
  const prices = new Map(products.map((product) => [product.id, product.price]));
  const sent = objectsOf(objectOf(here)?.lines);
  const batches = new Map((here ? [] : await linesHere(integer(id) ?? 0)).map(({ product_id, batch_data }) => [integer(product_id), objectOf(batch_data)]));
  return lines.map((line, index) => {
    const { retail_price, batch_data } = sent[index] ?? {};
    const whole = priced(line, prices.get(line.productId ?? 0) ?? 0);
    return { ...whole, ...(real(retail_price) !== null && { retailPrice: priceText(real(retail_price)!) }), batch: objectOf(batch_data) ?? batches.get(line.productId) ?? null };
  });
}

/** New goods get their product before the document names them; once made, they are not made again. */
async function prepare(form: InboundForm): Promise<void> {
  for (const { key, productId, name, barcode, unit, price, retailPrice } of form.lines) {
    if (productId !== null) continue;
    form.setLine(key, { productId: await makeGoods({ name: name.trim(), barcode, unit, price: soFar(retailPrice), cost: soFar(price), supplier: form.head.supplier }) });
  }
  const goods = form.lines.map(({ productId, name }) => ({ productId: productId!, name }));
  await shared(ServerStock).learnOf(goods);
  // What this till adds to the stock, it adds to a figure that the server knows.
  if (form.head.status === 'approved' && !(await shared(ServerStock).learnStocks(goods.map(({ productId }) => productId)))) throw new Error(S('inventory.stock_behind'));
}

function body({ id, head: { supplier, date, operator, remark, status }, lines, amount }: InboundForm): JsonRecord {
  return {
    ...(id !== null && { id }),
    supplier_id: supplier!.id,
    supplier_name: supplier!.name,
    inbound_date: date,
    operator_name: operator?.name ?? '',
    operator_id: operator?.id ?? null,
    audit_status: status,
    status: status === 'approved' ? '已审核' : '待审核',
    remark,
    products: lines.map(({ productId, name, barcode, quantity, price }) => ({
      id: productId,
      product_id: productId,
      product_name: name,
      barcode,
      quantity: soFar(quantity),
      unit_price: soFar(price),
      total_price: soFar(quantity) * soFar(price),
    })),
    total_amount: amount,
    total_quantity: wholePieces(lines),
  };
}

/** Each line counts its whole pieces, as the server does. */
const wholePieces = (lines: readonly FormLine[]): number => lines.reduce((sum, { quantity }) => sum + Math.trunc(soFar(quantity)), 0);
