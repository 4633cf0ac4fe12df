/*
 * Shows the takings of the chosen days: sales, ways of payment and member money. The range from
 * useDayRange drives useReport, which calls the reader with a period and gives back the answer,
 * the error and the loading state. BusinessReport decides between figures and the pending notice;
 * Business only works out numbers from a finished answer. Amounts stay in cents until they are
 * formatted.
 */
import { observer } from 'mobx-react-lite';
import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { actualIncome, incomeOf, type Period, readTakings, type Takings } from '../../../services/shifts/takings';
import { Money } from '../../../utils/money';
import { DateBar } from '../date-bar';
import { type Preset, presets } from '../day-range';
import { Card, colors, Figure, Figures, Pending } from '../figures';
import { money, percent } from '../formats';
import { useDayRange, useReport } from './report';
import styles from './report.module.css';

/**
 * Stands outside the component, so useReport is given the same function on each render.
 */
const read = (period: Period): Promise<Takings> => readTakings(database(), period);
/**
 * Object.keys keeps the order in which the presets are written, so that is also the order of the
 * buttons. It returns plain strings, hence the cast.
 */
const choices = Object.keys(presets) as Preset[];

export const BusinessReport = observer(function BusinessReport() {
  const range = useDayRange();
  const report = useReport(range, read);
  // The day count changes as soon as other days are picked, before their takings have been read.
  // Hiding the figures while loading keeps old takings from being divided by the new number of
  // days. Retry goes through renew, which also moves a preset on to the current day.
  return (
    <div className={styles.scrolling}>
      <DateBar range={range} choices={choices}>
        <span className={styles.count}>{S('stats.total_days', { count: range.dayCount })}</span>
      </DateBar>
      {report.answer && !report.isLoading ? <Business takings={report.answer} days={range.dayCount} /> : <Pending error={report.error} retry={range.renew} />}
    </div>
  );
});

/**
 * Expects at least one day, as it divides by days; a range with the same day at both ends counts
 * as 1. For 30 orders in 7 days the daily figure is 4.3. The average order is guarded by itself,
 * because a period may have no orders.
 */
function Business({ takings, days }: { takings: Takings; days: number }) {
  // The refund card shows refunded less memberRefund, which has its own figure among the member
  // data. With 5000 and 2000 cents the two figures stand for 3000 and 2000.
  const { orders, ordered, refunded, memberRefund, balance, recharged } = takings;
  const actual = actualIncome(takings);
  const yuan = S('stats.unit_yuan');
  // Balance belongs here beside the four incomes, so that the five shares are parts of one whole.
  const amounts = { wechat: incomeOf(takings, 'wechat'), alipay: incomeOf(takings, 'alipay'), scan: incomeOf(takings, 'scan'), cash: incomeOf(takings, 'cash'), balance };
  const all = Object.values(amounts).reduce((sum, cents) => sum + cents, 0);
  // Of 10000 cents in all, 2500 come out as 25.0%. A total of zero or less gives 0.0% throughout
  // instead of dividing by it.
  const share = (cents: number): string => percent(all > 0 ? (cents / all) * 100 : 0);
  return (
    <>
      <Card title={S('stats.sales_summary')}>
        <Figures places={4}>
          <Figure label={S('statistics.order_num')} value={String(orders)} unit={S('stats.unit_dan')} color={colors.alipay} />
          <Figure label={S('statistics.sales_total')} value={Money.display(ordered)} unit={yuan} color={colors.wechat} />
          <Figure label={S('stats.actual_amount')} value={Money.display(actual)} unit={yuan} color={colors.scan} />
          <Figure label={S('statistics.refund_amount')} value={Money.display(refunded - memberRefund)} unit={yuan} color={colors.cash} />
        </Figures>
        <Figures places={4}>
          <Figure label={S('stats.avg_order')} value={Money.display(orders ? actual / orders : 0)} unit={yuan} color={colors.indigo} />
          <Figure label={S('stats.daily_orders')} value={(orders / days).toFixed(1)} unit={S('stats.unit_dan')} color={colors.violet} />
          <Figure label={S('stats.daily_sales')} value={Money.display(actual / days)} unit={yuan} color={colors.pink} />
        </Figures>
      </Card>
      <Card title={S('stats.payment_detail')}>
        <Figures places={3}>
          <Figure label={S('statistics.wechat_payment')} value={money(amounts.wechat)} color={colors.wechat} note={share(amounts.wechat)} />
          <Figure label={S('statistics.alipay')} value={money(amounts.alipay)} color={colors.alipay} note={share(amounts.alipay)} />
          <Figure label={S('statistics.unionpay')} value={money(amounts.scan)} color={colors.scan} note={share(amounts.scan)} />
        </Figures>
        <Figures places={3}>
          <Figure label={S('statistics.cash')} value={money(amounts.cash)} color={colors.cash} note={share(amounts.cash)} />
          <Figure label={S('stats.member_card')} value={money(balance)} color={colors.violet} note={share(balance)} />
        </Figures>
      </Card>
      <Card title={S('stats.member_data')}>
        <Figures places={4}>
          <Figure label={S('statistics.member_recharge')} value={Money.display(recharged)} unit={yuan} color={colors.wechat} />
          <Figure label={S('statistics.member_consume')} value={Money.display(balance)} unit={yuan} color={colors.alipay} />
          <Figure label={S('statistics.member_refund')} value={Money.display(memberRefund)} unit={yuan} color={colors.scan} />
        </Figures>
      </Card>
    </>
  );
}
