import type { ReactNode } from 'react';
import { CheckCircleIcon, InfoIcon } from '../../shell/icons';
import styles from './link-note.module.css';

/** What becomes of a code that is typed: it finds goods, or new ones are made. */
export const LinkNote = ({ color, children }: { color?: 'found' | 'new'; children: ReactNode }) => (
  <p className={styles.note} data-color={color} role="status">
    {color === 'found' ? <CheckCircleIcon size={20} /> : <InfoIcon size={20} />}
    <span>{children}</span>
  </p>
);
