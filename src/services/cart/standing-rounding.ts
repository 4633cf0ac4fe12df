import type { Rounding } from '../../models/sale';
import { shared } from '../../utils/registry';
import { PermissionService } from '../session/permission-service';
import { saveSettings, setting } from '../shell/stored-settings';

/** The shop's choice for every sale, until it is changed. */
export interface StandingRounding {
  enabled: boolean;
  mode: Rounding['mode'];
  cashOnly: boolean;
}

export function standingRounding(): StandingRounding {
  const enabled = setting('long_term_rounding_enabled');
  return { enabled, mode: enabled ? setting('long_term_rounding_mode') : 'none', cashOnly: enabled && setting('long_term_rounding_cash_only') };
}

export const saveStandingRounding = ({ enabled, mode, cashOnly }: StandingRounding): Promise<void> =>
  saveSettings({ long_term_rounding_enabled: enabled, long_term_rounding_mode: enabled ? mode : 'none', long_term_rounding_cash_only: enabled && cashOnly });

/** Whether the shop has chosen how every sale is rounded. */
export const hasStandingRounding = (): boolean => standingRounding().mode !== 'none';

/** What it means for a sale that is paid so; null while nobody has said how. For cash alone it is the cashier who rounds, and needs the right. */
export function roundingFor(method: string | null): Rounding {
  const { mode, cashOnly } = standingRounding();
  const applies = !cashOnly || (method === 'cash' && shared(PermissionService).canRoundOff);
  return { mode: applies ? mode : 'none', by: 'shop' };
}
