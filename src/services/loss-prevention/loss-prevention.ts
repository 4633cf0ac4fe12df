import { shared } from '../../utils/registry';
import { LossPreventionLanService } from './loss-prevention-lan-service';
import { LossPreventionService } from './loss-prevention-service';
import { LossPreventionSyncService } from './loss-prevention-sync-service';

/** The labels of one merchant are watched as long as somebody works at the till. */
export async function startLossPrevention(): Promise<void> {
  shared(LossPreventionSyncService).attach();
  // First it must know whose labels it judges.
  if (await shared(LossPreventionLanService).start()) shared(LossPreventionService).start();
}

export function endLossPrevention(): void {
  shared(LossPreventionService).end();
  shared(LossPreventionLanService).end();
  shared(LossPreventionSyncService).detach();
}
