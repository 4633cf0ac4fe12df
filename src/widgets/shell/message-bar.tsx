import { shared } from '../../utils/registry';
import styles from './message-bar.module.css';
import { Overlay } from './overlay';

const colors = { info: '#323f4d', success: '#2E7D32', warning: '#EF6C00', error: '#D32F2F' };

/** A coloured bar at the bottom of the screen. Several stand above one another, each for its own time. */
export const MessageBar = {
  show(message: string, { kind = 'info', seconds = 4 }: { kind?: keyof typeof colors; seconds?: number } = {}): void {
    const remove = shared(Overlay).show(
      <div className={styles.bar} style={{ background: colors[kind] }}>
        {message}
      </div>,
    );
    setTimeout(remove, seconds * 1000);
  },
};
