import { S } from '../../l10n/localization-service';
import { LossAlarms } from '../../services/loss-prevention/loss-prevention-service';
import { tell } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { ask } from '../shell/layers/navigator';

export const openLossPrevention = async (): Promise<void> => ask((await import('./loss-prevention-dialog')).LossPreventionDialog, {});

/** Whoever works at the till hears of goods that nobody has paid for, and can look at once. */
export function tellOfAlarms(): void {
  shared(LossAlarms).listen((count) => tell(S('loss_alarms.told', { count }), { kind: 'warning', topic: 'loss prevention', action: { text: S('loss_alarms.look'), run: openLossPrevention } }));
}
