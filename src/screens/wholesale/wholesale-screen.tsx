import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { tillMessages } from '../../widgets/cart/till-messages';
import { speak } from '../../widgets/wholesale/voice';
import { LazyView } from '../shell/lazy-view';
import { type WholesaleView, wholesaleViews } from './views';
import { keepWholesale } from './wholesale-mode';
import styles from './wholesale-screen.module.css';

/** The whole screen of a wholesale trader: a column of buttons, and one view beside it. It comes back with the next start, until another till is chosen. */
export const WholesaleScreen = observer(function WholesaleScreen() {
  const [open, setOpen] = useState(wholesaleViews[0]!);
  useEffect(() => {
    void keepWholesale();
    speak('批发模式已启动，请选择客户');
  }, []);
  const choose = (view: WholesaleView): void => {
    if (view.isAllowed && !view.isAllowed()) return tillMessages.noPermission(view.label);
    setOpen(view);
    if (view.spoken) speak(view.spoken);
  };
  const [home] = wholesaleViews;
  return (
    <div className={styles.screen}>
      <nav>
        {wholesaleViews.map((view) => (
          <button type="button" key={view.name} aria-current={view === open || undefined} onClick={() => choose(view)}>
            {S(view.label)}
          </button>
        ))}
      </nav>
      <main>
        <LazyView key={open.name} load={open.load} args={{ goHome: () => setOpen(home!) }} />
      </main>
    </div>
  );
});
