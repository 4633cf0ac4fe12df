import type { Rounding } from '../../models/sale';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { PermissionService } from '../session/permission-service';

/** The shop's choice for every sale, until it is changed. */
export interface StandingRounding {
  enabled: boolean;
  mode: Rounding['mode'];
  cashOnly: boolean;
}

const modes = new Set<string>(['none', 'fen', 'jiao']);

export function standingRounding(): StandingRounding {
  const { preferences } = platform;
  const enabled = preferences.getBool('long_term_rounding_enabled') ?? false;
  const mode = preferences.getString('long_term_rounding_mode') ?? 'none';
  return { enabled, mode: enabled && modes.has(mode) ? (mode as Rounding['mode']) : 'none', cashOnly: enabled && (preferences.getBool('long_term_rounding_cash_only') ?? false) };
}

export async function saveStandingRounding({ enabled, mode, cashOnly }: StandingRounding): Promise<void> {
  const { preferences } = platform;
  await preferences.setBool('long_term_rounding_enabled', enabled);
  await preferences.setString('long_term_rounding_mode', enabled ? mode : 'none');
  await preferences.setBool('long_term_rounding_cash_only', enabled && cashOnly);
}

/** What it means for a sale that is paid so; null while nobody has said how. */
export function roundingFor(method: string | null): Rounding {
  const { mode, cashOnly } = standingRounding();
  const applies = (!cashOnly || method === 'cash') && shared(PermissionService).canRoundOff;
  return { mode: applies ? mode : 'none', by: 'shop' };
}
