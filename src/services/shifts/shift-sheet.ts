import dayjs from 'dayjs';
import type { JsonRecord } from '../../models/read-json';
import { Money } from '../../utils/money';
import { actualIncome, incomeOf } from './takings';
import type { Shift } from './shift';

/** What the printer's sheet of a shift is filled with, in yuan. */
export function shiftSheet({ shiftNo, cashierName, start, end, takings, openCash }: Shift): JsonRecord {
  const yuan = Money.centsToYuan;
  const time = (moment: Date): string => dayjs(moment).format('YYYY-MM-DD HH:mm:ss');
  const { refunds } = takings;
  return {
    shiftNo,
    cashierName,
    startTime: time(start),
    endTime: time(end),
    wechatIncome: yuan(incomeOf(takings, 'wechat')),
    alipayIncome: yuan(incomeOf(takings, 'alipay')),
    scanIncome: yuan(incomeOf(takings, 'scan')),
    cashIncome: yuan(incomeOf(takings, 'cash')),
    totalSales: yuan(actualIncome(takings)),
    totalRecharge: yuan(takings.recharged),
    giftAmount: yuan(takings.gifts),
    totalRefund: yuan(takings.refunded),
    memberRefund: yuan(takings.memberRefund),
    cashRefund: yuan(refunds.cash),
    wechatRefund: yuan(refunds.wechat),
    alipayRefund: yuan(refunds.alipay),
    scanRefund: yuan(refunds.scan),
    shouldPayCash: yuan(incomeOf(takings, 'cash')),
    openCash: yuan(openCash),
  };
}
