import { currentId, database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { SyncManager } from './sync-manager';

interface Named {
  table: string;
  id: number | null;
}

/** Whether the server can find these records by the numbers they have here. What was made a moment ago is uploaded first. */
export async function isKnownToServer(records: readonly Named[]): Promise<boolean> {
  const isUnsent = async (): Promise<boolean> => {
    const waiting = await database().query<{ table_name: string; record_id: number }>("SELECT table_name, record_id FROM sync_queue WHERE operation = 'INSERT'");
    return records.some(({ table, id }) => waiting.some(({ table_name, record_id }) => table_name === table && record_id === currentId(table, id)));
  };
  if (!(await isUnsent())) return true;
  await shared(SyncManager).syncUpload();
  return !(await isUnsent());
}
