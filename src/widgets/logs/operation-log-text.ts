import { AppLanguage, LocalizationService, S } from '../../l10n/localization-service';
import { type OperationLog, OperationType } from '../../models/operation-log';
import { paymentName } from '../../models/payment-methods';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';

/** What is stored is Chinese: in another language the words that name an operation are put into that one. */
export function translateText(text: string): string {
  if (shared(LocalizationService).currentLanguage === AppLanguage.zh) return text;
  const phrases = OperationType.codes.map((code) => [OperationType.getLabel(code), OperationType.getName(code)] as const);
  return [['老板', S('settings.log_owner')] as const, ['收款', `${S('settings.log_paid')} `] as const, ...phrases].reduce((result, [chinese, name]) => result.replaceAll(chinese, () => name), text);
}

/** A checkout is stored with the code of the way it was paid: "结算 ¥30.00，cash，收款¥50.00". */
export function descriptionOf({ operationType, description }: OperationLog): string {
  const own = (part: string): string => (/^[a-z_]+$/.test(part) ? paymentName(part) : part.replace(/^优惠(?=¥)/, S('settings.rt_discount')).replace(/^找零(?=¥)/, S('checkout.change_label')));
  return inOrder(translateText(operationType === 'checkout' ? description.split('，').map(own).join('，') : description));
}

/** Points are no money, and what was refunded has left the drawer. */
export function amountOf({ operationType, amount }: OperationLog): { text: string; isGain: boolean } | null {
  if (!amount) return null;
  if (operationType === 'member_points_adjust') return { text: S('settings.log_points', { points: `${amount > 0 ? '+' : ''}${amount.toFixed(1)}` }), isGain: amount > 0 };
  const yuan = operationType === 'refund' ? -Math.abs(amount) : amount;
  return { text: `¥${Money.format(yuan)}`, isGain: yuan > 0 };
}

/** The second line of a row; empty when there is nothing more to say. */
export function extraInfo(log: OperationLog): string {
  const { beforeValue, afterValue } = log;
  const change = beforeValue !== null && afterValue !== null && inOrder(`${beforeValue} → ${afterValue}`);
  return [change, extraOf(log)].filter(Boolean).join(' | ');
}

/** What else is stored of an operation: a reason, a remark, or the figures of a checkout. */
export function extraOf({ operationType, extra }: OperationLog): string {
  if (!extra) return '';
  if (operationType === 'refund' || operationType === 'open_drawer') return S('settings.log_reason', { reason: extra });
  if (operationType !== 'checkout') return extra;
  const figures = new Map(extra.split('|').map((pair) => pair.split(/:(.*)/s) as [string, string]));
  const method = figures.get('payment_method');
  const count = figures.get('item_count');
  return [S('settings.log_pay_method', { method: method === undefined ? extra : paymentName(method) }), count && S('settings.log_item_count', { count }), figures.get('member')].filter(Boolean).join(' · ');
}

/**
 * The clauses follow one another from right to left; each still runs as its first word does, and its figures from left to
 * right. A single one runs so by itself, and where it is cut short it must keep its beginning.
 */
function inOrder(text: string): string {
  if (shared(LocalizationService).currentLanguage.direction === 'ltr') return text;
  const clauses = text.replace(/(?<!\w)[+¥-]*\d[\d.]*(?: → ¥?\d[\d.]*)?/g, '\u2066$&\u2069').split('，');
  if (clauses.length === 1) return clauses[0]!;
  return `\u200f${clauses.map((clause) => `\u2068${clause}\u2069`).join('，')}`;
}
