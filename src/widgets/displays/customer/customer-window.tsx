/*
 * Draws the customer's window out of a CustomerView: an area for pictures, an area for goods, and
 * two covers, for payment and face, that come to nothing while their state is null. The outer
 * component reads just the texts, the direction and the settings, and hands the view itself down.
 * The parts below are observers too and read the fields they need while they render, so a new cart
 * redraws the goods without redrawing the frame around them. Which component shows the goods
 * follows from the layout; the remaining differences hang on the data-layout attribute.
 */
import { observer } from 'mobx-react-lite';
import type { DisplayTexts } from '../../../services/displays/display-messages';
import { filled, pieces, yuan } from './amounts';
import { Carousel } from './carousel';
import { CartPanel } from './cart-panel';
import styles from './customer-window.module.css';
import type { CustomerView } from './customer-view';
import { FaceCapture } from './face-capture';
import { PaymentCard } from './payment-card';

export interface ViewProps {
  view: CustomerView;
  /**
   * Passed beside the view because the window has already ruled out null, so no part has to check
   * again.
   */
  texts: DisplayTexts;
}

/** Where adverts and goods stand, by the number that the settings give it. */
const layouts = ['classic', 'stacked', 'mirrored', 'adverts', 'halves'] as const;

/** The whole window that faces the customer; black until the till has spoken. */
export const CustomerWindow = observer(function CustomerWindow({ view }: Pick<ViewProps, 'view'>) {
  const { texts, direction, settings } = view;
  if (!texts) return null;
  // The number comes from outside and may lie beyond the list: 2 gives "mirrored", while 7 finds
  // nothing and falls back to "classic".
  const layout = layouts[settings.templateIndex] ?? 'classic';
  const Goods = layout === 'stacked' ? GoodsStrip : layout === 'adverts' ? GoodsBar : CartPanel;
  // "Left" is left in every language; only what stands within the areas follows the direction of its words.
  return (
    <main className={styles.window} data-layout={layout} dir="ltr">
      <section className={styles.media} dir={direction}>
        <Carousel view={view} texts={texts} />
        {layout !== 'adverts' && <LastAdded view={view} texts={texts} />}
      </section>
      <section className={styles.goods} dir={direction}>
        <Goods view={view} texts={texts} />
      </section>
      <Payment view={view} texts={texts} />
      <Face view={view} texts={texts} />
    </main>
  );
});

/**
 * The payment is picked out of the view in here, within the observer, so its coming and going
 * redraws this part and leaves the window alone.
 */
const Payment = observer(function Payment({ view: { payment, direction }, texts }: ViewProps) {
  return payment && <PaymentCard payment={payment} texts={texts} direction={direction} />;
});

const Face = observer(function Face({ view: { face, direction }, texts }: ViewProps) {
  return face && <FaceCapture face={face} texts={texts} direction={direction} />;
});

const LastAdded = observer(function LastAdded({ view: { lastAdded: line }, texts }: ViewProps) {
  // Also the state after the cart is cleared, since that sets the last added line back to null.
  if (!line) return <div className={styles.welcome}>{texts.textWelcome}</div>;
  return (
    <div className={styles.added}>
      <i>{texts.textNewItem}</i>
      <b>{line.product.name}</b>
      <bdi data-colour="price">{yuan(line.price)}</bdi>
      <bdi>{pieces(line)}</bdi>
      <bdi data-colour="subtotal">{yuan(line.is_gift ? 0 : line.subtotal)}</bdi>
    </div>
  );
});

/** Below the adverts: the goods side by side. */
const GoodsStrip = observer(function GoodsStrip({ view, texts }: ViewProps) {
  // The count in the header is of lines, not of quantities: two lines of 3 and 4 pieces count as
  // 2.
  const { lines, total } = view;
  return (
    <div className={styles.strip}>
      <header>
        <span>{filled(texts.textPieces, { count: lines.length })}</span>
        <bdi data-colour="price">{yuan(total)}</bdi>
      </header>
      {lines.length === 0 && <p>{texts.textWaitingScan}</p>}
      <ol>
        {lines.map((line) => (
          <li key={line.id}>
            <b>{line.product.name}</b>
            <bdi>x{line.quantity.toFixed(2)}</bdi>
            <bdi data-colour="subtotal">{yuan(line.is_gift ? 0 : line.subtotal)}</bdi>
          </li>
        ))}
      </ol>
    </div>
  );
});

/** Over the lower edge of the adverts. */
const GoodsBar = observer(function GoodsBar({ view, texts }: ViewProps) {
  const { lines, lastAdded, total } = view;
  // An empty cart leaves the adverts uncovered, where the strip would ask for a scan instead.
  if (!lines.length) return null;
  return (
    <div className={styles.bar}>
      <span>
        {lastAdded && (
          <>
            {lastAdded.product.name} <bdi>{yuan(lastAdded.price)}</bdi>
          </>
        )}
      </span>
      <b>
        {filled(texts.textPieces, { count: lines.length })} <bdi>{yuan(total)}</bdi>
      </b>
    </div>
  );
});
