/*
 * Flattens a shift into the fields that the printer fills in. Amounts come in as cents and leave
 * as yuan, moments become local date and time text, and the separate refund amounts are merged in
 * from the second function, which works on takings alone.
 */
import dayjs from 'dayjs';
import type { JsonRecord } from '../../models/read-json';
import { Money } from '../../utils/money';
import { actualIncome, incomeOf, type Takings } from './takings';
import type { Shift } from './shift';

/** What the printer's sheet of a shift is filled with, in yuan. */
export function shiftSheet({ shiftNo, cashierName, start, end, takings, openCash }: Shift): JsonRecord {
  const yuan = Money.centsToYuan;
  const time = (moment: Date): string => dayjs(moment).format('YYYY-MM-DD HH:mm:ss');
  // The incomes already have refunds taken off, so totalRefund is there to be read and must not be
  // subtracted from totalSales again.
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
    ...refundsOnSheet(takings),
    shouldPayCash: yuan(incomeOf(takings, 'cash')),
    openCash: yuan(openCash),
  };
}

/** Each kind of refund: the record of a shift keeps only their sum. */
export function refundsOnSheet({ memberRefund, refunds }: Takings): JsonRecord {
  const yuan = Money.centsToYuan;
  // What went to members' balances belongs to no tender.
  return { memberRefund: yuan(memberRefund), cashRefund: yuan(refunds.cash), wechatRefund: yuan(refunds.wechat), alipayRefund: yuan(refunds.alipay), scanRefund: yuan(refunds.scan) };
}
