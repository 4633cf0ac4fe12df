/*
 * Draws the goods part of the refund dialog from a RefundForm and sends presses back to that form,
 * keeping no state of its own. The form replaces its line objects on a change and the MobX
 * observers here draw again, so a line is a snapshot to be read and handed back, not changed in
 * place. The choice between full and partial at the top decides whether lines can be marked and
 * amounts edited. Unit prices, totals and the refundable maximum are handled in cents, while the
 * amounts of the form's lines are in yuan.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { SoldProduct } from '../../../services/orders/sold-products';
import { Money } from '../../../utils/money';
import { shortNumber } from '../../../utils/real-text';
import { isWeightUnit } from '../../../utils/weight-units';
import { Segments } from '../../kit/tabs';
import { SmartImage } from '../../pictures/smart-image';
import { CheckIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import type { RefundForm, RefundLine } from './refund-form';
import styles from './refund-lines.module.css';

interface RefundLinesProps {
  form: RefundForm;
  /**
   * By product id. A product that is not in the map leaves its line with an undefined image.
   */
  products: ReadonlyMap<number, SoldProduct>;
}

/** Which goods are refunded, how many of each, and for how much. */
export const RefundLines = observer(function RefundLines({ form, products }: RefundLinesProps) {
  // The partial choice is marked as off but handed over like the other one, so that a press can
  // still reach chooseType and be answered. With undefined instead of false React leaves the
  // attribute out; false would be written as data-off="false".
  const types = [
    { value: 'full' as const, label: S('refund_dialog.full_refund') },
    { value: 'partial' as const, label: <span data-off={form.isOnlyWhole || undefined}>{S('refund_dialog.partial_refund')}</span> },
  ];
  const chooseType = (type: RefundForm['type']) => {
    // RefundForm.chooseType does not look at isOnlyWhole itself, so this check is what keeps such
    // an order from becoming partial through the choice at the top.
    if (type === 'partial' && form.isOnlyWhole) MessageBar.show(S('refund_dialog.only_whole'), { kind: 'warning', seconds: 4 });
    else form.chooseType(type);
  };
  // toggleAll can be passed bare because the form is made observable with autoBind; otherwise it
  // would lose its `this` on the click.
  return (
    <section className={styles.goods}>
      <Segments choices={types} value={form.type} onChange={chooseType} />
      <header>
        <h3>{S('refund_dialog.product_info')}</h3>
        {form.type === 'partial' && (
          <button type="button" aria-pressed={form.isAllSelected} onClick={form.toggleAll}>
            <Mark isOn={form.isAllSelected} />
            {S('refund_dialog.select_all')}
          </button>
        )}
        <b>
          {S('refund_dialog.max_refund_amount')}: <span>¥{Money.display(form.most)}</span>
        </b>
      </header>
      <ul>
        {form.lines.map((line) => (
          <Line key={line.item.id} form={form} line={line} image={products.get(line.item.productId)?.image} />
        ))}
      </ul>
    </section>
  );
});

/**
 * Just the picture. Whether it is on is told by aria-pressed of the button around it.
 */
const Mark = ({ isOn }: { isOn: boolean }) => <span className={styles.circle}>{isOn && <CheckIcon size={18} />}</span>;

const Line = observer(function Line({ form, line, image }: { form: RefundForm; line: RefundLine; image: string | null | undefined }) {
  const { item, refunded, left, quantity, isSelected, toStock } = line;
  // The form never lets left fall below 0, so this means that nothing remains to give back. Such a
  // line is also left out of the form's wish.
  const isGone = left <= 0;
  const isPartial = form.type === 'partial';
  // In a full refund the line counts as chosen whatever its own mark says, just as in
  // RefundForm.wish.
  const isChosen = !isGone && (!isPartial || isSelected);
  const worth = form.unitWorth(item);
  const price = Money.yuanToCents(item.price);
  // The discount shown is the difference of these two. A gap of one cent per unit can come from
  // rounding alone and is not shown: 3 units worth 1000 cents together give 333 each, which
  // against a price of 334 is no promotion.
  const [value, paid] = [Money.subtotalCents(price, item.quantity), Money.subtotalCents(worth, item.quantity)];
  // Minus stops at 1 because step ignores a result that is not above zero. Plus ends at what is
  // left: with 2.5 left, a press at 2 gives 2.5, not 3.
  return (
    <li data-gone={isGone || undefined}>
      {isPartial && (
        <button type="button" className={styles.mark} disabled={isGone} aria-label={item.productName} aria-pressed={isChosen} onClick={() => form.toggle(line)}>
          {isGone ? '⊘' : <Mark isOn={isSelected} />}
        </button>
      )}
      <SmartImage image={image} width={44} height={44} radius={8} />
      <div className={styles.what} aria-selected={isChosen} onClick={() => isPartial && !isGone && form.toggle(line)}>
        <b data-goods-name>{item.productName}</b>
        <p>
          {!isGone && item.promotionName && <i data-tag="promotion">{item.promotionName}</i>}
          {!isGone && price - worth > 1 && (
            <>
              <s>¥{Money.display(value)}</s> <em>-¥{Money.display(value - paid)}</em>
            </>
          )}
          {isGone && <i>{S('refund_dialog.already_refunded')}</i>}
          {!isGone && refunded > 0 && <i>{S('refund_dialog.refunded_count', { count: shortNumber(refunded) })}</i>}
        </p>
        <p>
          ¥{Money.display(worth)} x{shortNumber(item.quantity)} {item.unit}
          {!isGone && refunded > 0 && ` ${S('refund_dialog.left_count', { count: shortNumber(left) })}`}
        </p>
      </div>
      {!isGone && (
        <div className={styles.count} data-unused={!isChosen || undefined}>
          <span>
            <button type="button" aria-label="-" disabled={form.isOnlyWhole || quantity <= 1} onClick={() => form.step(line, -1)}>
              −
            </button>
            <Quantity form={form} line={line} />
            <button type="button" aria-label="+" disabled={form.isOnlyWhole || quantity >= left} onClick={() => form.step(line, 1)}>
              +
            </button>
          </span>
          <label>
            <input type="checkbox" checked={!toStock} onChange={() => form.toggleStock(line)} />
            {S('refund_dialog.no_return_stock')}
          </label>
        </div>
      )}
      <LineAmount form={form} line={line} isPartial={isPartial} />
    </li>
  );
});

/** Nobody gets to 0.35 by whole steps, nor to 20 of 50. */
const Quantity = observer(function Quantity({ form, line }: { form: RefundForm; line: RefundLine }) {
  const { item, quantity } = line;
  // Judged by what was bought, not by what is left, so a line of 12 keeps its typed quantity when
  // 2 remain.
  const isTyped = item.quantity >= 10 || !Number.isInteger(item.quantity) || isWeightUnit(item.unit ?? '');
  // Typing a quantity turns the refund into a partial one without asking isOnlyWhole, so an order
  // that goes back whole gets plain text instead of a button.
  if (!isTyped || form.isOnlyWhole) return <output>{shortNumber(quantity)}</output>;
  const isEdited = form.editedId === item.id && form.editedPart === 'quantity';
  return (
    <button type="button" className={styles.typed} data-editing={isEdited || undefined} aria-label={`${S('refund_dialog.edit_item_quantity')} ${shortNumber(quantity)}`} onClick={() => form.edit(line, 'quantity')}>
      {shortNumber(quantity)}
    </button>
  );
});

const LineAmount = observer(function LineAmount({ form, line, isPartial }: { form: RefundForm; line: RefundLine; isPartial: boolean }) {
  const { item, left, refunded, isSelected } = line;
  // A line that is gone is in no plan, so its figure comes from the list price times what was
  // given back: 2 at ¥5.00 show ¥10.00.
  if (left <= 0) return <strong>¥{Money.display(Money.subtotalCents(Money.yuanToCents(item.price), refunded))}</strong>;
  // Works for unmarked lines too: they are missing from the plan, and amountOf then tells what
  // they would bring if chosen. The result is in yuan, hence format and not display.
  const amount = `¥${Money.format(form.amountOf(line))}`;
  if (!isPartial) return <strong>{amount}</strong>;
  // Both parts are compared, or typing a quantity would light up the amount of the same line as
  // well.
  const isEdited = form.editedId === item.id && form.editedPart === 'amount';
  return (
    <button type="button" className={styles.amount} disabled={!isSelected} data-editing={isEdited || undefined} onClick={() => form.edit(line)}>
      <strong>{amount}</strong>
      <small>{S(isEdited ? 'refund_dialog.editing' : 'refund_dialog.click_to_edit')}</small>
    </button>
  );
});
