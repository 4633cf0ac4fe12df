import { observer } from 'mobx-react-lite';
import { type ReactNode, useContext } from 'react';
import { S } from '../../../l10n/localization-service';
import styles from './dialog-frame.module.css';
import { CloseIcon } from '../icons';
import { LayerContext, useLayerRules } from '../keys/keyboard';
import type { LayerRules } from '../keys/layer-rules';
import { navigator } from './navigator';

export interface DialogFrameProps extends LayerRules {
  title: ReactNode;
  icon?: ReactNode;
  children: ReactNode;
  /** The buttons: what leaves all as it was first, what goes on last. */
  actions?: ReactNode;
  /** In pixels; never larger than the screen. Without a height the dialog is as high as its content. */
  width?: number;
  height?: number;
  /** What the cross does, and Escape. Without it the cross closes a dialog that may be dismissed, and others have none. */
  onClose?: () => void;
}

/**
 * The one look of every dialog: a title with a cross, content that scrolls when it must, and a row of actions. It takes what
 * Enter, Escape and a scanner do in front of it; a dialog with a frame of its own calls `useLayerRules` with the same.
 */
export const DialogFrame = observer(function DialogFrame({ title, icon, children, actions, width = 480, height, onClose, ...rules }: DialogFrameProps) {
  const id = useContext(LayerContext);
  const layer = navigator().layers.find((layer) => layer.id === id);
  const close = onClose ?? (layer?.kind === 'dialog' && layer.dismissible ? () => layer.close() : undefined);
  useLayerRules({ ...rules, onClose: close });
  return (
    <section className={styles.frame} style={{ width, height }}>
      <header className={styles.header}>
        {icon}
        <h2 className={styles.title}>{title}</h2>
        {close && (
          <button type="button" tabIndex={-1} className={styles.cross} onClick={close} aria-label={S('common.close')}>
            <CloseIcon size={24} />
          </button>
        )}
      </header>
      <div className={styles.content}>{children}</div>
      {actions && <footer className={styles.actions}>{actions}</footer>}
    </section>
  );
});
