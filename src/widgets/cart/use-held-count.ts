import { useEffect, useState } from 'react';
import { database } from '../../database/database-helper';
import type { Till } from '../../models/sale';
import { SaleStore } from '../../services/cart/sale-store';
import { shared } from '../../utils/registry';

/** How many sales a till can take back, for as long as somebody could want one. */
export function useHeldCount(till: Till, isWanted = true): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    if (!isWanted) return undefined;
    const read = (): void => void shared(SaleStore).countHeld(till).then(setCount, () => undefined);
    read();
    return database().watch(['open_sales'], read);
  }, [till, isWanted]);
  return count;
}
