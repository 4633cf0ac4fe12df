import { AppLanguage, LocalizationService, S } from '../../l10n/localization-service';
import { type OperationLog, OperationType } from '../../models/operation-log';
import { shared } from '../../utils/registry';

/** What is stored is Chinese: in another language the words that name an operation are put into that one. */
export function translateText(text: string): string {
  if (shared(LocalizationService).currentLanguage === AppLanguage.zh) return text;
  const phrases = OperationType.codes.map((code) => [OperationType.getLabel(code), OperationType.getName(code)] as const);
  return [['老板', S('settings.log_owner')] as const, ['收款', S('settings.log_paid')] as const, ...phrases].reduce((result, [chinese, translated]) => result.replaceAll(chinese, () => translated), text);
}

/** The second line of a row; empty when there is nothing more to say. */
export function extraInfo({ operationType, beforeValue, afterValue, extra }: OperationLog): string {
  const change = beforeValue !== null && afterValue !== null && `${beforeValue} → ${afterValue}`;
  return [change, extra && extraText(operationType, extra)].filter(Boolean).join(' | ');
}

function extraText(type: string, extra: string): string {
  if (type === 'checkout') return S('settings.log_pay_method', { method: extra });
  if (type === 'refund' || type === 'open_drawer') return S('settings.log_reason', { reason: extra });
  return extra;
}
