import { useContext, useEffect, useState } from 'react';
import { database } from '../../database/database-helper';
import { PageShownContext } from '../shell/layers/page-shown';
import { Latest } from './latest';

/** In milliseconds: a download writes many rows, one slice after another. */
const followAfter = 200;

/** Runs `reload` soon after any of these tables has changed; answers how to end it. */
export function followTables(tables: readonly string[], reload: () => unknown): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stopWatching = database().watch(tables, () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      void reload();
    }, followAfter);
  });
  return () => {
    stopWatching();
    clearTimeout(timer);
  };
}

/** What tables of the till hold now, for a panel that follows them while it is in sight: `const { latest, reload } = useStored(['member_levels'], readMemberLevels)`. */
export function useStored<Answer>(tables: readonly string[], read: () => Promise<Answer>): { latest: Latest<Answer>; reload: () => Promise<void> } {
  const isShown = useContext(PageShownContext);
  const [stored] = useState(() => {
    const latest = new Latest<Answer>(true);
    return { latest, tables, reload: () => latest.ask(read) };
  });
  useEffect(() => {
    if (!isShown) return;
    void stored.reload();
    const stopFollowing = followTables(stored.tables, stored.reload);
    return () => {
      stopFollowing();
      stored.latest.dispose();
    };
  }, [isShown, stored]);
  return stored;
}
