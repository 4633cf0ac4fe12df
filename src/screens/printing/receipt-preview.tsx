/*
 * Draws a sample receipt from a template, with fixed goods, amounts and member data. Small helpers
 * take an element's name, look it up in the template and give either nothing or a line for it; the
 * layout then lists them from the top of the paper to the bottom. The goods are a component of
 * their own, shaped by two elements at once.
 */
import { type CSSProperties, Fragment, type ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { FontSize, ReceiptElement, ReceiptTemplateModel } from '../../models/receipt-template-model';
import { labelOf } from './receipt-elements';
import styles from './receipt-preview.module.css';

/**
 * Pixels on the screen, as React reads a bare number given as `fontSize`.
 */
const sizes: Readonly<Record<FontSize, number>> = { normal: 11, medium: 13, large: 16 };

/**
 * These agree with the fixed figures in the layout: 1 + 2 + 1 = 4 pieces, and 3.50 + 4.00 + 4.50 =
 * 12.00, which less the discount of 2.00 leaves 10.00 paid. Nothing is calculated, so a change
 * here must be carried over by hand. The names serve as React keys and must differ.
 */
const goods = [
  { name: 'Coca Cola 330ml', quantity: '1', price: '3.50', subtotal: '3.50' },
  { name: 'Spring Water 550ml', quantity: '2', price: '2.00', subtotal: '4.00' },
  { name: 'Instant Noodles', quantity: '1', price: '4.50', subtotal: '4.50' },
];

/**
 * One of these being enabled is enough to bring the member heading and the line above it.
 */
const memberElements: readonly ReceiptElement[] = ['memberName', 'memberCard', 'memberPhone', 'memberLevel', 'memberPoints', 'memberBalance'];

/** A strip of receipt paper with made-up goods, as a template would print it. */
export function ReceiptPreview({ template, shopName }: { template: ReceiptTemplateModel; shopName: string }) {
  const sizeOf = (name: ReceiptElement): CSSProperties => ({ fontSize: sizes[template[name].fontSize] });
  // A disabled element gives false, for which React draws nothing.
  const when = (name: ReceiptElement, content: ReactNode): ReactNode => template[name].enabled && content;
  // Null or empty text gives nothing either, so an enabled phone number that was never typed
  // leaves no blank line.
  const centered = (name: ReceiptElement, text: string | null): ReactNode => when(name, text && <p className={styles.centered} style={sizeOf(name)}>{text}</p>);
  const pair = (name: ReceiptElement, value: string): ReactNode =>
    when(
      name,
      <p className={styles.pair} style={sizeOf(name)}>
        <span>{labelOf(name)}</span>
        <span>{value}</span>
      </p>,
    );
  // `??` and `||` differ for a text that was emptied: an empty ticket or store name stays empty
  // and its line vanishes, while an empty address falls back to the shop's name.
  return (
    <article className={styles.paper}>
      {centered('ticketName', template.ticketName.customValue ?? '销售小票')}
      {centered('storeName', template.storeName.customValue ?? shopName)}
      <hr />
      {pair('orderNumber', 'POS20231107001')}
      {pair('orderTime', '2023-11-07 15:30:25')}
      {pair('cashierName', 'John')}
      {pair('serialNumber', '0001')}
      <hr />
      {when('productList', <Goods template={template} />)}
      {pair('productCount', '4')}
      <hr />
      {pair('totalAmount', '¥12.00')}
      {pair('discount', '-¥2.00')}
      {when('paidAmount', <p className={styles.sum}>{labelOf('paidAmount')}: <bdi>¥10.00</bdi></p>)}
      {pair('changeAmount', '¥10.00')}
      {pair('paymentMethod', S('checkout.cash'))}
      {memberElements.some((name) => template[name].enabled) && (
        <>
          <hr />
          <p className={styles.title}>{S('settings.rt_member_info_title')}</p>
        </>
      )}
      {pair('memberName', 'John Doe')}
      {pair('memberCard', '8888 6666')}
      {pair('memberPhone', '138****8888')}
      {pair('memberLevel', 'Gold')}
      {pair('memberPoints', '1250')}
      {pair('memberBalance', '¥358.50')}
      <hr />
      {centered('storeAddress', template.storeAddress.customValue || shopName)}
      {centered('contactPhone', template.contactPhone.customValue)}
      {centered('customText', template.customText.customValue)}
      {when('orderBarcode', <p className={styles.barcode}>{`||||| ${labelOf('orderBarcode')} |||||`}</p>)}
      {centered('electronicInvoice', labelOf('electronicInvoice'))}
    </article>
  );
}

/**
 * The size of `productList` holds for the whole table. `productSpec` governs only the note under
 * the first product, at 0.85 of its own size: medium gives 0.85 × 13 = 11.05. The note needs both
 * elements enabled, as the table is drawn only with `productList`.
 */
function Goods({ template: { productList, productSpec } }: { template: ReceiptTemplateModel }) {
  return (
    <div className={styles.goods} style={{ fontSize: sizes[productList.fontSize] }}>
      <b className={styles.heading}>{S('common.name')}</b>
      <span>{S('common.quantity')}</span>
      <span className={styles.amount}>{S('common.price')}</span>
      <span className={styles.amount}>{S('common.subtotal')}</span>
      {goods.map(({ name, quantity, price, subtotal }, index) => (
        <Fragment key={name}>
          <span className={styles.name}>{name}</span>
          <span className={styles.quantity}>{quantity}</span>
          <span className={styles.amount}>{price}</span>
          <span className={styles.amount}>{subtotal}</span>
          {index === 0 && productSpec.enabled && <small style={{ fontSize: 0.85 * sizes[productSpec.fontSize] }}>微辣+原味+少糖</small>}
        </Fragment>
      ))}
    </div>
  );
}
