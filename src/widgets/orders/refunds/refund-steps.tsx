/*
 * Draws the steps of a refund as a list, each with its sign, name, points and amount. Planned and
 * stored steps share it, which is why the fields of a stored step are optional. Only with
 * isUnderWay does a row also tell the state of its answer.
 */
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { OrderRefundStep } from '../../../models/refund';
import type { PlannedStep } from '../../../services/orders/refunds/refund-plan';
import { Money } from '../../../utils/money';
import { partName } from '../order-facts';
import { MethodSign } from '../order-look';
import styles from './refund-steps.module.css';

/**
 * Cash wins over the method: a wechat payment that goes back in cash is called cash.
 */
export const stepName = ({ method, inCash }: Pick<PlannedStep, 'method' | 'inCash'>): string => partName(inCash ? 'cash' : method);

/** What each payment of an order gives back, and how far that has come where it is under way. */
export function RefundSteps({ steps, isUnderWay = false }: { steps: readonly (PlannedStep & Partial<OrderRefundStep>)[]; isUnderWay?: boolean }) {
  return (
    <ul className={styles.steps}>
      {steps.map((step) => (
        <li key={step.no ?? step.payOrderNo}>
          <MethodSign method={step.inCash ? 'cash' : step.method} />
          {stepName(step)}
          {step.points > 0 && <small>{step.points}</small>}
          <b>¥{Money.format(step.amount)}</b>
          {isUnderWay && <i data-state={step.answer?.state ?? 'open'}>{S(stateNames[step.answer?.state ?? 'open'])}</i>}
        </li>
      ))}
    </ul>
  );
}

/**
 * Keyed by the states of the model, so a new state does not compile until it has a text here. A
 * step without an answer is shown as open.
 */
const stateNames: Readonly<Record<NonNullable<OrderRefundStep['answer']>['state'], TextKey>> = {
  done: 'order_management.refund_step_done',
  open: 'order_management.refund_step_open',
  refused: 'order_management.refund_step_refused',
  unknown: 'order_management.refund_step_unknown',
};
