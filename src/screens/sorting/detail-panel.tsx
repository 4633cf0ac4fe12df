/*
 * Shows the order being picked, with its buyer, the state of the run, the lines and the buttons
 * that move the work on. All parts read the same SortingState and its run, and taps call methods
 * of these two, so the panel holds no copy that could fall behind. The live weight, the lines and
 * the buttons are observers of their own, so a change redraws just the parts that read it.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { OrderItem } from '../../models/order';
import { TillScale } from '../../services/scales/till-scale';
import { isWeighedLine, quantityText } from '../../services/sorting/order-lines';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { MinusIcon } from '../../widgets/labels/icons';
import { Notice } from '../../widgets/kit/notice';
import { TapShield } from '../../widgets/kit/tap-shield';
import { TouchButton } from '../../widgets/kit/touch-button';
import { BoxIcon, CheckCircleIcon, PlayIcon, UserIcon } from '../../widgets/shell/icons';
import styles from './detail-panel.module.css';
import { wholeYuan } from './order-panel';
import type { SortingState } from './sorting-state';

/** Of a line that needs so much, this part is enough to be shown as all of it. */
const enough = 0.95;

/** The order that is picked, line by line. */
export const DetailPanel = observer(function DetailPanel({ state }: { state: SortingState }) {
  // The toggle is taken off its object and called without it, so it must stay bound to the state.
  // The live weight further down is shown only for a current line that is sold by weight, and only
  // while the run is not guided.
  const { isSmart, toggleMode, run } = state;
  const { order } = run;
  return (
    <section className={styles.panel}>
      <div className={styles.modes}>
        <button type="button" aria-pressed={isSmart} onClick={toggleMode}>
          {S('sorting.smart')}
        </button>
        <button type="button" aria-pressed={!isSmart} onClick={toggleMode}>
          {S('sorting.manual')}
        </button>
      </div>
      {order && (
        <p className={styles.buyer}>
          <UserIcon size={20} />
          <b>{order.memberName || S('checkout.guest')}</b>
          <span>{S('sorting.kinds', { count: order.items.length })}</span>
          <bdi>{wholeYuan(order.finalAmount)}</bdi>
        </p>
      )}
      <div className={styles.status} data-status={order ? run.status : undefined} role="status">
        {run.message}
        {run.line && isWeighedLine(run.line) && !run.isGuided && <Progress line={run.line} />}
      </div>
      <Lines state={state} />
      <Actions state={state} />
    </section>
  );
});

/** Alone, since the weight changes many times a second. */
const Progress = observer(function Progress({ line }: { line: OrderItem }) {
  // The scale reports kilograms, and the line may be counted in another unit, so the weight is
  // converted before it is compared. A reading below zero counts as nothing there.
  const there = Math.max(0, fromKilograms(shared(TillScale).weight, line.unit));
  // For a line of 2, a weight of 1.9 gives 0.95 and is already enough; exactly 2 gives 1 and still
  // is; 2.1 gives 1.05 and is over. The bar itself stops at 1, so that an excess does not run past
  // its end.
  const part = there / line.quantity;
  return (
    <div className={styles.progress} data-part={part > 1 ? 'over' : part >= enough ? 'enough' : undefined}>
      <span>{S('sorting.current', { quantity: quantityText(line, there) })}</span>
      <span>{S('sorting.needed', { quantity: quantityText(line, line.quantity) })}</span>
      <i style={{ '--part': Math.min(1, part) } as object} />
    </div>
  );
});

const Lines = observer(function Lines({ state: { run } }: { state: SortingState }) {
  // Without an order there is nothing to list, and the code below may rely on one.
  if (!run.order) {
    return (
      <div className={styles.nothing}>
        <Notice icon={<BoxIcon size={44} />} title={S('product.no_products')} />
      </div>
    );
  }
  return (
    <div className={styles.lines}>
      {run.order.items.map((line, place) => {
        // Quantities are recorded by the place of a line in the order, not by its id, so the
        // places must not shift while a run is under way.
        const picked = run.recorded.get(place);
        // Missing and zero mean different things here: undefined is a line not yet dealt with, 0
        // one that was skipped. A recorded line keeps its mark even while it is the current one.
        // Picking 1.9 of a needed 2 is marked as enough, by the same measure as the live weight.
        const status = picked === undefined ? (place === run.current ? 'current' : 'open') : picked > 0 ? 'picked' : 'skipped';
        return (
          <button type="button" key={line.id} className={styles.line} data-status={status} onClick={() => run.choose(place)}>
            {{ current: <PlayIcon size={20} />, open: <i className={styles.open} />, picked: <CheckCircleIcon size={20} />, skipped: <MinusIcon size={20} /> }[status]}
            <span>
              <b>{line.productName}</b>
              <small>{S('sorting.needed', { quantity: quantityText(line, line.quantity) })}</small>
              {picked !== undefined && <small data-enough={picked >= enough * line.quantity}>{S('sorting.actual', { quantity: quantityText(line, picked) })}</small>}
            </span>
            <bdi>{wholeYuan(line.subtotal)}</bdi>
          </button>
        );
      })}
    </div>
  );
});

const Actions = observer(function Actions({ state: { run, complete, isCompleting } }: { state: SortingState }) {
  // These methods are called without the run in front of them, so they must be bound to it. The
  // count shown takes in skipped lines as well, since they are recorded with 0: two picked and one
  // skipped of four give 3/4, and the bar stands at 0.75.
  const { order, recorded, isPicked, isFilled, current, undo, skip, confirm } = run;
  // Skipping needs an order that is not picked yet, while completing needs one that is. The two
  // buttons are therefore never enabled together.
  const isOpen = order !== null && !isPicked;
  return (
    <div className={styles.actions}>
      {order && (
        <p style={{ '--part': recorded.size / order.items.length } as object}>
          <span>{S('sorting.progress')}</span>
          <b dir="ltr">
            {recorded.size}/{order.items.length}
          </b>
          <i />
        </p>
      )}
      <TouchButton disabled={!recorded.size || isCompleting} onClick={undo}>
        {S('sorting.undo')}
      </TouchButton>
      <div>
        <TouchButton kind="softWarning" disabled={!isOpen} onClick={skip}>
          {S('sorting.skip')}
        </TouchButton>
        <TapShield of={current} />
      </div>
      <TouchButton kind="go" disabled={!isFilled} onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
      <TouchButton kind="primary" disabled={!isPicked} busy={isCompleting} onClick={complete}>
        {S('sorting.complete')}
      </TouchButton>
    </div>
  );
});
