/*
 * Shows the open shift: who has the till, since when, and what was taken, refunded and recharged.
 * There is no date bar; the range is there because useReport needs one and because its renew
 * serves as the retry. Everything on the screen comes from one answer of openShift, so the figures
 * all belong to the same moment.
 */
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { openShift } from '../../../services/shifts/shift';
import { actualIncome, incomeOf } from '../../../services/shifts/takings';
import { Money } from '../../../utils/money';
import { Card, colors, Figure, Figures, MainFigure, Pair, Pending } from '../figures';
import { money } from '../formats';
import { useDayRange, useReport } from './report';
import styles from './report.module.css';

/**
 * Cuts off the seconds: 08:05:59 is shown as 08:05.
 */
const minute = (time: Date): string => dayjs(time).format('YYYY-MM-DD HH:mm');

/** The shift that is open, as it stands by now. */
export const CurrentShift = observer(function CurrentShift() {
  const range = useDayRange();
  const { answer: shift, error } = useReport(range, openShift);
  // Only a missing shift leads to the pending notice, which shows the error or else a wheel.
  // Loading is not asked about, so figures stay on the screen for as long as there is an answer.
  if (!shift) return <Pending error={error} retry={range.renew} />;
  const { takings } = shift;
  // Formatted once and used twice, as the main figure and as the total income, so the two can't
  // differ. The time shown as the current one is likewise shift.end from the answer and not a
  // running clock.
  const actual = money(actualIncome(takings));
  return (
    <div className={styles.scrolling}>
      <Card>
        <Figures places={3}>
          <Figure label={S('statistics.cashier_name')} value={shift.cashierName} />
          <Figure label={S('statistics.shift_start')} value={minute(shift.start)} />
          <Figure label={S('stats.current_time')} value={minute(shift.end)} />
        </Figures>
      </Card>
      <Card>
        <MainFigure value={actual} note={S('statistics.actual_formula')} />
        <Figures places={4}>
          <Figure label={S('statistics.wechat_payment')} value={Money.display(incomeOf(takings, 'wechat'))} color={colors.wechat} />
          <Figure label={S('statistics.alipay')} value={Money.display(incomeOf(takings, 'alipay'))} color={colors.alipay} />
          <Figure label={S('statistics.unionpay')} value={Money.display(incomeOf(takings, 'scan'))} color={colors.scan} />
          <Figure label={S('statistics.cash')} value={Money.display(incomeOf(takings, 'cash'))} color={colors.cash} />
        </Figures>
      </Card>
      <Pair>
        <Card title={S('statistics.current_shift')}>
          <Figures places={3}>
            <Figure label={S('statistics.total_income')} value={actual} />
            <Figure label={S('statistics.total_refund')} value={money(takings.refunded - takings.memberRefund)} />
            <Figure label={S('statistics.member_consume')} value={money(takings.balance)} />
          </Figures>
        </Card>
        <Card title={S('statistics.shift_member')}>
          <Figures places={3}>
            <Figure label={S('statistics.recharge_amount')} value={money(takings.recharged)} />
            <Figure label={S('stats.gift_amount')} value={money(takings.gifts)} />
            <Figure label={S('statistics.member_refund')} value={money(takings.memberRefund)} />
          </Figures>
        </Card>
      </Pair>
    </div>
  );
});
