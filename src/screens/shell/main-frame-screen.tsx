/*
 * Draws the till's working screen, or a notice with a way to the login if no page is permitted. A
 * MainFrame holds the opened pages and the current one, and the components here follow it as
 * observers. Opened pages stay mounted and are hidden by style, so they keep their state while
 * another is in front. Since hidden pages go on living, the context tells each whether it is
 * really seen.
 */
import { observer } from 'mobx-react-lite';
import { useContext, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { PageName } from '../../services/shell/page-state-service';
import { TouchButton } from '../../widgets/kit/touch-button';
import { LockIcon } from '../../widgets/shell/icons';
import { navigator, type PageProps } from '../../widgets/shell/layers/navigator';
import { PageShownContext } from '../../widgets/shell/layers/page-shown';
import { LazyView } from './lazy-view';
import { isForKeyboard, MainFrame } from './main-frame';
import styles from './main-frame-screen.module.css';
import { type FramePage, permittedPage } from './pages';
import { TopBar } from './top-bar';

/** The till's working screen: the top bar, and the pages side by side below it. */
export function MainFrameScreen({ args }: PageProps) {
  // The argument is only cast, not checked; permittedPage decides which page comes first, if there
  // is one.
  const page = permittedPage(args.page as PageName);
  return page ? <Frame page={page} /> : <NoPage />;
}

const Frame = observer(function Frame({ page }: { page: PageName }) {
  // Built once per mounted Frame: a later change of `page` does not replace it, and the opened
  // pages are kept.
  const [frame] = useState(() => new MainFrame(page));
  // The frame itself can be covered. A page counts as shown if the frame is shown and the page is
  // the current one.
  const isFrameShown = useContext(PageShownContext);
  // What attach returns is passed on to React as the cleanup, so the arrow must keep returning it.
  useEffect(() => frame.attach(), [frame]);
  return (
    <div className={styles.frame}>
      {!frame.isBarHidden && <TopBar frame={frame} />}
      <main className={styles.pages}>
        {frame.opened.map((page) => (
          <div key={page.name} className={page === frame.current ? styles.page : styles.hidden} data-page={page.name}>
            <PageShownContext value={isFrameShown && page === frame.current}>
              <PageView page={page} />
            </PageShownContext>
          </div>
        ))}
      </main>
    </div>
  );
});

const PageView = observer(function PageView({ page }: { page: FramePage }) {
  // A page without a keyboard version uses its ordinary one in both modes.
  const load = (isForKeyboard(page) && page.loadForKeyboard) || page.load;
  // A new key mounts LazyView again, which it needs to take up another loader. Where both modes
  // share one loader the key stays 'touch', and the page keeps its state.
  return <LazyView key={load === page.load ? 'touch' : 'keyboard'} load={load} />;
});

const NoPage = observer(function NoPage() {
  return (
    <div className={styles.notice}>
      <LockIcon size={72} />
      {S('shell.no_page')}
      <TouchButton kind="primary" onClick={() => navigator().replaceAll('/login')}>{S('shell.to_login')}</TouchButton>
    </div>
  );
});
