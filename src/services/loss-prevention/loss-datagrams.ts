import { integer, real, text } from '../../models/read-json';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import type { LabelRow, PrintedLabel } from './label-log';

/** Who says it, and to whose tills. */
export interface Sender {
  src: string;
  mid: string;
}

export const packed = (fields: JsonObject, { src, mid }: Sender): Uint8Array => new TextEncoder().encode(JSON.stringify({ ...fields, v: 1, src, mid }));

/** Null where it is for others, from this till itself, or no message at all. */
export function unpacked(data: Uint8Array, own: Sender): (JsonObject & { src: string }) | null {
  const message = objectOf(parseJson(new TextDecoder().decode(data)));
  const src = text(message?.src);
  return message && src && src !== own.src && own.mid && text(message.mid) === own.mid ? { ...message, src } : null;
}

/** All that the other tills must know of a label: that it was printed, if it was here, and whether it is paid for. */
export function messagesOf(label: LabelRow): JsonObject[] {
  const { trace_no: tno, settle_time: st, settle_device: seq } = label;
  return [...(label.is_mirror || !label.print_date ? [] : [printMessage(label)]), ...(st ? [{ t: 'settle', tno, seq, st }] : [])];
}

const printMessage = (label: LabelRow): JsonObject => ({
  t: 'print',
  tno: label.trace_no,
  b13: label.barcode13,
  seq: label.device_seq,
  pid: label.product_id,
  plu: label.plu,
  pn: label.product_name,
  w: label.weight,
  amt: label.amount,
  pt: label.print_time,
  pd: label.print_date,
  dl: label.overtime_deadline,
  opi: label.operator_id,
  opn: label.operator_name,
  al: label.src_alias,
  dc: label.src_device_code,
});

export const labelOf = (message: JsonObject, traceNo: string): PrintedLabel => ({
  trace_no: traceNo,
  barcode13: text(message.b13) ?? '',
  device_seq: integer(message.seq) ?? 0,
  product_id: integer(message.pid),
  plu: text(message.plu),
  product_name: text(message.pn),
  weight: real(message.w),
  amount: real(message.amt),
  print_time: integer(message.pt) ?? 0,
  print_date: text(message.pd) ?? '',
  overtime_deadline: integer(message.dl),
  operator_id: text(message.opi),
  operator_name: text(message.opn),
  src_alias: text(message.al),
  src_device_code: text(message.dc),
});
