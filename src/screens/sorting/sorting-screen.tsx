import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { DetailPanel } from './detail-panel';
import { OrderPanel } from './order-panel';
import { ProductPanel } from './product-panel';
import styles from './sorting-screen.module.css';
import { SortingState } from './sorting-state';

/** Where the goods of orders are picked, weighed and counted, before customers come for them. */
export const SortingScreen = observer(function SortingScreen() {
  const [state] = useState(() => new SortingState());
  useEffect(() => state.attach(), [state]);
  return (
    <div className={styles.screen}>
      <OrderPanel state={state} />
      <DetailPanel state={state} />
      <ProductPanel state={state} />
    </div>
  );
});
