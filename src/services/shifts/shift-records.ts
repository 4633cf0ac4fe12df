/*
 * Reads handed-over shifts back from shift_records, for a list and for printing a sheet again.
 * Rows pass through readShiftRecord, which fills gaps so that incomplete rows can still be shown.
 * A reprinted sheet takes its main amounts from the stored record, but the details of its refunds
 * are counted again from the entries of that shift.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Row } from '../../database/executor';
import { integer, type JsonRecord, real, text } from '../../models/read-json';
import { refundsOnSheet } from './shift-sheet';
import { type Period, readTakings } from './takings';

/** A shift that was handed over; amounts in yuan. */
export interface ShiftRecord {
  id: number;
  shiftNo: string;
  cashierName: string;
  startTime: string;
  endTime: string;
  orderCount: number;
  totalAmount: number;
  rechargeTotal: number;
  rechargeGift: number;
  refundTotal: number;
  /** What the cashier had to hand over. */
  actualCash: number;
  wechatAmount: number;
  alipayAmount: number;
  scanAmount: number;
  cashAmount: number;
  isSynced: boolean;
}

export interface ShiftList {
  records: readonly ShiftRecord[];
  /** Whether they are of the chosen days; for days without any, the list shows the newest of all. */
  isOfPeriod: boolean;
}

/**
 * The period ends before until, so the last day is the one before it: from March 9 until March 11
 * at 00:00 covers the 9th and 10th. With nothing there, the newest hundred come instead, and
 * isOfPeriod tells the caller so.
 */
export async function readShiftRecords({ from, until }: Period): Promise<ShiftList> {
  const days = [from, dayjs(until).subtract(1, 'day')].map((day) => dayjs(day).format('YYYY-MM-DD'));
  // Days written as YYYY-MM-DD sort as text in the order of time, so comparing strings is enough
  // here.
  const rows = await database().query('SELECT * FROM shift_records WHERE date(created_at) >= ? AND date(created_at) <= ? ORDER BY created_at DESC', days);
  if (rows.length) return { records: rows.map(readShiftRecord), isOfPeriod: true };
  return { records: (await database().query('SELECT * FROM shift_records ORDER BY created_at DESC LIMIT 100')).map(readShiftRecord), isOfPeriod: false };
}

function readShiftRecord(row: Row): ShiftRecord {
  // An amount that cannot be read counts as 0.
  const yuan = (column: string): number => real(row[column]) ?? 0;
  return {
    id: Number(row.id),
    shiftNo: text(row.shift_no) ?? '',
    cashierName: text(row.cashier_name) ?? '未知',
    startTime: text(row.start_time) ?? text(row.shift_date) ?? '',
    endTime: text(row.end_time) ?? text(row.shift_time) ?? '',
    orderCount: integer(row.order_count) ?? 0,
    totalAmount: yuan('total_amount'),
    rechargeTotal: yuan('recharge_total'),
    rechargeGift: yuan('recharge_gift'),
    refundTotal: yuan('refund_total'),
    actualCash: yuan('actual_cash'),
    wechatAmount: yuan('wechat_amount'),
    alipayAmount: yuan('alipay_amount'),
    scanAmount: yuan('scan_amount'),
    cashAmount: yuan('cash_amount'),
    isSynced: row.is_synced === 1,
  };
}

/** The same sheet once more, but for what lay in the drawer beside its takings. */
export const sheetOfRecord = async (record: ShiftRecord): Promise<JsonRecord> => ({
  shiftNo: record.shiftNo,
  cashierName: record.cashierName,
  startTime: record.startTime,
  endTime: record.endTime,
  wechatIncome: record.wechatAmount,
  alipayIncome: record.alipayAmount,
  scanIncome: record.scanAmount,
  cashIncome: record.cashAmount,
  totalSales: record.totalAmount,
  totalRecharge: record.rechargeTotal,
  giftAmount: record.rechargeGift,
  totalRefund: record.refundTotal,
  ...refundsOnSheet(await readTakings(database(), { shiftId: record.id })),
  shouldPayCash: record.actualCash,
});
