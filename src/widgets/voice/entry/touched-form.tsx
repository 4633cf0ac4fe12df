import { type ReactNode, useEffect } from 'react';
import styles from './voice-product.module.css';

/** Notices whoever works on a form. A scanner types wherever the cursor stands. */
export function TouchedForm({ onTouch, inert, children }: { onTouch: () => void; inert?: boolean; children: ReactNode }) {
  useEffect(() => {
    window.addEventListener('keydown', onTouch, true);
    return () => window.removeEventListener('keydown', onTouch, true);
  }, [onTouch]);
  return (
    <div className={styles.form} inert={inert} onPointerDownCapture={onTouch}>
      {children}
    </div>
  );
}
