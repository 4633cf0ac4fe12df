/*
 * Draws the cart for the customer, from the weight at the top to the sums at the bottom. The
 * figures arrive ready in the view and are only formatted here. The panel scrolls to its end when
 * the cart changes, each line decides which tags and prices it shows, and the member code hides
 * itself while its picture cannot be loaded.
 */
import { observer } from 'mobx-react-lite';
import { memo, useEffect, useRef, useState } from 'react';
import type { DisplayTexts, ShownLine } from '../../../services/displays/display-messages';
import { QrCode } from '../../kit/qr-code';
import { ReceiptIcon, ScaleIcon } from '../../shell/icons';
import { filled, pieces, yuan } from './amounts';
import styles from './cart-panel.module.css';
import type { ViewProps } from './customer-window';
import { useRetries } from './retries';

/** The goods one below the other, and what they come to. */
export const CartPanel = observer(function CartPanel({ view, texts }: ViewProps) {
  const { lines, memberBar, memberCode, saved, total } = view;
  const list = useRef<HTMLOListElement>(null);
  // The member bar and code are among the dependencies because they can take room from the list
  // and push the last line out of sight. With an empty cart there is no list, and the call does
  // nothing.
  useEffect(() => {
    // Once the new line is drawn: how high the list is would be worked out before, and again for the frame.
    const timer = setTimeout(() => list.current?.scrollTo({ top: list.current.scrollHeight, behavior: 'smooth' }));
    // A change that comes before the timer fires cancels it, so only the latest one scrolls.
    return () => clearTimeout(timer);
  }, [lines, memberBar, memberCode]);
  return (
    <div className={styles.panel}>
      <header>
        <ReceiptIcon />
        <b>{texts.textCart}</b>
        <WeightBadge view={view} texts={texts} />
      </header>
      {lines.length === 0 ? (
        <p>{texts.textCartEmpty}</p>
      ) : (
        <ol ref={list}>
          {lines.map((line) => (
            <Line key={line.id} line={line} texts={texts} />
          ))}
        </ol>
      )}
      {memberCode && <MemberCode address={memberCode} texts={texts} />}
      {memberBar && <div className={styles.member}>{memberBar}</div>}
      <footer>
        <div>
          {texts.textDiscount}
          <bdi data-colour="saved">-{yuan(saved)}</bdi>
        </div>
        <div>
          {texts.textTotal}
          <bdi data-colour="price">{yuan(total)}</bdi>
        </div>
      </footer>
    </div>
  );
});

/**
 * Reads the weight itself, so that a new value from the scale redraws this badge and not the whole
 * panel.
 */
const WeightBadge = observer(function WeightBadge({ view, texts }: ViewProps) {
  const { weight, isUnitJin } = view.weight;
  return (
    <span className={styles.weight}>
      <ScaleIcon />
      <bdi>
        {weight.toFixed(3)} {isUnitJin ? texts.textJin : 'kg'}
      </bdi>
    </span>
  );
});

/**
 * Because of memo a line is drawn again only when it or the texts are another object; a line
 * changed in place would keep its old look.
 */
const Line = memo(function Line({ line, texts }: { line: ShownLine; texts: DisplayTexts }) {
  const { product, price, subtotal, discount, promotion_name: promotion, is_gift: isGift, is_member_price: isMemberPrice } = line;
  // Decides whether the product's own price is struck through, as with a price of 8 against 10.
  // The discount is the share still to be paid: 0.85 puts 8.5 into the tag. Gifts are left out and
  // get a subtotal of 0 below.
  const isReduced = !isGift && (discount < 1 || price < product.price);
  return (
    <li data-gift={isGift || undefined}>
      <div>
        <b>{product.name}</b>
        {isGift && <i data-tag="gift">{texts.textGift}</i>}
        {isMemberPrice && <i data-tag="member">{texts.textMemberPrice}</i>}
        {!isGift && discount < 1 && <i data-tag="discount">{filled(texts.textTenths, { rate: (discount * 10).toFixed(1) })}</i>}
        {!isGift && promotion && <i data-tag="promotion">{promotion}</i>}
      </div>
      <span>
        {isReduced && <s>{yuan(product.price)}</s>}
        <bdi data-colour="price">{yuan(price)}</bdi>
      </span>
      <bdi>{pieces(line)}</bdi>
      <bdi data-colour="subtotal">{yuan(isGift ? 0 : subtotal)}</bdi>
    </li>
  );
});

/** The address of a picture, or what the code is to say. */
function MemberCode({ address, texts }: { address: string; texts: DisplayTexts }) {
  // Keeps the address that failed and not a mere flag, so a new address counts as unbroken at
  // once, without a reset.
  const [broken, setBroken] = useState('');
  const isBroken = address === broken;
  // A new attempt changes the key of the image, which makes React mount a fresh one and load it
  // again. The block stays hidden until onLoad clears the failed address.
  const attempt = useRetries(isBroken);
  return (
    <div className={styles.code} hidden={isBroken}>
      <span>{/\.(png|jpg)$/.test(address) ? <img key={attempt} src={address} alt={texts.textScanMember} onLoad={() => setBroken('')} onError={() => setBroken(address)} /> : <QrCode text={address} label={texts.textScanMember} />}</span>
      <b>{texts.textScanMember}</b>
      <small>{texts.textScanMemberDesc}</small>
    </div>
  );
}
