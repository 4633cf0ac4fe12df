/*
 * Draws today's figures: the revenue with its split by way of payment, the online payments, the
 * orders and the members. It changes nothing itself; StatisticsState loads the figures and this
 * view redraws when they are replaced. The amounts of the platforms come from a request that
 * starts after the day's figures are in, so a linked platform can show as unbound for a moment on
 * the first load.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { TodayStatistics } from '../../../services/statistics/statistics-service';
import { Money } from '../../../utils/money';
import { Card, colors, Figure, Figures, MainFigure, Pair, Pending } from '../figures';
import type { StatisticsState } from '../statistics-state';
import styles from './today-view.module.css';

/** Only the first is taken yet. */
const platforms = [
  { key: 'douyin', label: '抖音', color: '#FE2C55', ready: true },
  { key: 'meituan', label: '美团', color: '#FFC300', ready: false },
  { key: 'eleme', label: '饿了么', color: '#0085FF', ready: false },
  { key: 'jd', label: '京东', color: '#E1251B', ready: false },
  { key: 'shangou', label: '闪购', color: '#FF6A00', ready: false },
] as const;

/**
 * For amounts in yuan; the online subtotal is in cents and goes through Money.display.
 */
const yuan = (amount: number): string => `¥${Money.format(amount)}`;

export const TodayView = observer(function TodayView({ state }: { state: StatisticsState }) {
  const { today, error } = state;
  // `today` is null before the first answer and again after a failed reading, so this one check
  // covers waiting and failing, and `error` tells Pending which it is. state.load can be passed
  // bare because the state binds its methods.
  if (!today) return <Pending error={error} retry={state.load} />;
  return (
    <div className={styles.view}>
      <Card title={S('stats.today_actual')}>
        <MainFigure value={yuan(today.actualRevenue)} note={S('stats.actual_formula')} />
        <Figures places={4}>
          <Figure label={S('statistics.wechat_payment')} value={Money.format(today.wechatAmount)} color={colors.wechat} />
          <Figure label={S('statistics.alipay')} value={Money.format(today.alipayAmount)} color={colors.alipay} />
          <Figure label={S('statistics.unionpay')} value={Money.format(today.scanAmount)} color={colors.scan} />
          <Figure label={S('statistics.cash')} value={Money.format(today.cashAmount)} color={colors.cash} />
        </Figures>
      </Card>
      <OnlinePayments today={today} amounts={state.platformAmounts} />
      <Pair>
        <Card title={S('stats.today_orders')}>
          <Figures places={3}>
            <Figure label={S('statistics.total_income')} value={yuan(today.actualRevenue)} />
            <Figure label={S('statistics.total_refund')} value={yuan(today.totalRefundAmount)} />
            <Figure label={S('statistics.member_consume')} value={yuan(today.memberConsume)} />
          </Figures>
        </Card>
        <Card title={S('statistics.today_member')}>
          <Figures places={3}>
            <Figure label={S('statistics.recharge_amount')} value={yuan(today.memberRecharge)} />
            <Figure label={S('stats.gift_amount')} value={yuan(today.giftAmount)} />
            <Figure label={S('statistics.member_refund')} value={yuan(today.memberRefund)} />
          </Figures>
        </Card>
      </Pair>
    </div>
  );
});

interface OnlinePaymentsProps {
  today: TodayStatistics;
  /**
   * Yuan by platform key. A missing key and a zero differ: without the key the platform counts as
   * not linked, with 0 it is linked and has taken nothing.
   */
  amounts: Readonly<Record<string, number>>;
}

const OnlinePayments = observer(function OnlinePayments({ today, amounts }: OnlinePaymentsProps) {
  // Adds WeChat, Alipay and scan payments; cash and the platform amounts are left out. The sum is
  // made in cents to keep it exact: 19.9, 5.1 and 0 yuan give 1990 + 510 + 0 = 2500.
  const subtotal = [today.wechatAmount, today.alipayAmount, today.scanAmount].reduce((cents, amount) => cents + Money.yuanToCents(amount), 0);
  return (
    <section className={styles.online}>
      <div className={styles.row}>
        <div className={styles.subtotal}>
          <span>{S('stats.online_subtotal')}:</span>
          <bdi dir="ltr">¥{Money.display(subtotal)}</bdi>
        </div>
        <div className={styles.platforms}>
          {platforms.map(({ key, label, color, ready }) => {
            // A platform that is not ready gets no amount, even if `amounts` had an entry under
            // its key.
            const amount = ready ? amounts[key] : undefined;
            // Compared with undefined and not tested for truth, since an amount of 0 has to count
            // as bound.
            const isBound = amount !== undefined;
            // Three outcomes: 'douyin' with an amount, 0 included, shows it in its own colour;
            // 'douyin' without one shows a grey dot, a dash and the unbound note; 'meituan', which
            // is not ready, shows the same dot and dash with the note that it is still to come.
            return (
              <div key={key} className={styles.platform}>
                <span className={styles.name}>
                  <i style={{ background: isBound ? color : '#c3c9d0' }} />
                  {label}
                </span>
                {isBound ? <bdi dir="ltr" style={{ color }}>{yuan(amount)}</bdi> : <span className={styles.none}>—</span>}
                {!isBound && <small>{S(ready ? 'stats.platform_unbound' : 'stats.platform_soon')}</small>}
              </div>
            );
          })}
        </div>
      </div>
    </section>
  );
});
