import { OrderDetailDialog } from '../../widgets/orders/order-detail-dialog';
import type { Preset } from './day-range';
import { money, shortTime } from './formats';
import styles from './reports/report.module.css';

/** The days that most reports offer. */
export const usualDays: readonly Preset[] = ['today', 'yesterday', 'thisWeek', 'lastWeek', 'thisMonth'];

/** The first three stand out. */
export const Rank = ({ index }: { index: number }) => <span className={index < 3 ? styles.first : styles.soft}>{index + 1}</span>;

export const OrderLink = ({ orderNo }: { orderNo: string }) => (
  <button type="button" className={styles.link} onClick={() => void OrderDetailDialog.show(orderNo)}>
    {orderNo}
  </button>
);

/** Signs and digits keep their order among Uyghur text. */
export const Plain = ({ text }: { text: string }) => <bdi dir="ltr">{text}</bdi>;

export const Time = ({ time }: { time: Parameters<typeof shortTime>[0] }) => <Plain text={shortTime(time)} />;

/** In green what was earned, in red what was lost. */
export const Gain = ({ cents, text = money(cents) }: { cents: number; text?: string }) => <bdi dir="ltr" className={cents < 0 ? styles.loss : styles.gain}>{text}</bdi>;
