import { shared } from '../../utils/registry';
import styles from './message-bar.module.css';
import { Overlay } from './overlay';

const colors = { info: '#323f4d', success: '#2E7D32', warning: '#EF6C00', error: '#D32F2F' };

type Kind = keyof typeof colors;

const shown = new Map<Kind, () => void>();

/**
 * A coloured bar in the corner where neither keypads nor the buttons that go on are. A message takes the place of
 * the last one of its kind: what is tried again and again would cover the screen.
 */
export const MessageBar = {
  show(message: string, { kind = 'info', seconds = Math.max(4, message.length / 10) }: { kind?: Kind; seconds?: number } = {}): void {
    MessageBar.hide(kind);
    const remove = shared(Overlay).show(
      <div className={styles.bar} style={{ background: colors[kind] }}>
        {message}
      </div>,
    );
    shown.set(kind, remove);
    setTimeout(remove, seconds * 1000);
  },

  /** Before its time is over: when it no longer holds. */
  hide(kind: Kind): void {
    shown.get(kind)?.();
  },
};
