/*
 * Lays out one task in two panes: what was heard or seen stands in the aside, what becomes of it
 * next to that. The panes are built once and then put into one of two shells, a dialog above the
 * page or a section that is itself the view. Both shells end the work through the same leave
 * callback.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { ScreenSize } from '../../../theme/responsive';
import { shared } from '../../../utils/registry';
import { TouchButton } from '../../kit/touch-button';
import { BackIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import styles from './entry-frame.module.css';

export interface EntryPlace {
  /** Ends the work. */
  leave: () => void;
  /** Whether it is a view of a page, not a dialog. */
  embedded?: boolean;
}

interface EntryFrameProps extends EntryPlace {
  title: string;
  subtitle: string;
  icon: ReactNode;
  /** What the till has heard or seen. */
  aside: ReactNode;
  /** What becomes of it. */
  children: ReactNode;
}

export const EntryFrame = observer(function EntryFrame({ title, subtitle, icon, aside, children, leave, embedded }: EntryFrameProps) {
  const { width, height } = shared(ScreenSize);
  const panes = (
    <div className={styles.panes}>
      <aside>
        <p>{subtitle}</p>
        {aside}
      </aside>
      <div>{children}</div>
    </div>
  );
  if (!embedded) {
    // The dialog takes 95% of the width and 90% of the height, so a screen of 1000 by 800 gives
    // 950 by 720. The embedded view is given no size.
    return (
      <DialogFrame title={title} icon={icon} width={width * 0.95} height={height * 0.9} onClose={leave}>
        {panes}
      </DialogFrame>
    );
  }
  return (
    <section className={styles.view}>
      <header>
        {icon}
        <h2>{title}</h2>
        <TouchButton size="small" icon={<BackIcon size={20} />} onClick={leave}>
          {S('shell.back')}
        </TouchButton>
      </header>
      {panes}
    </section>
  );
});
