import { useEffect, useState } from 'react';
import type { JsonRecord } from '../../../models/read-json';
import { type InventoryRows, InventoryService } from '../../../services/inventory/inventory-service';
import { shared } from '../../../utils/registry';
import { Latest } from '../../kit/latest';

/** From what somebody has delivered or ordered a return takes its goods; nothing of the one who was chosen before. For observers. */
export function usePartyDocuments(action: InventoryRows, party: number | undefined): readonly JsonRecord[] {
  const [latest] = useState(() => new Latest<{ party: number; rows: readonly JsonRecord[] }>());
  useEffect(() => {
    if (party !== undefined) void latest.ask(async () => ({ party, rows: await shared(InventoryService).rows(action, party) }));
    return () => latest.dispose();
  }, [latest, action, party]);
  const { answer } = latest;
  return answer?.party === party ? (answer?.rows ?? []) : [];
}
