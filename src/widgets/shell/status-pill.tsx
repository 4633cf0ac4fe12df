import { Loader } from '@mantine/core';
import type { ReactNode } from 'react';
import styles from './status-pill.module.css';

interface StatusPillProps {
  color: 'green' | 'red' | 'orange' | 'blue';
  /** A turning ring stands in where there is none. */
  icon?: ReactNode;
  iconSize: number;
  text?: string;
  /** What the pill says where it shows no text. */
  label: string;
  onClick?: () => void;
}

/** A state that reads at a glance: the colour tells it without the text. */
export function StatusPill({ color, icon, iconSize, text, label, onClick }: StatusPillProps) {
  return (
    <button type="button" className={styles.pill} style={{ color: `var(--mantine-color-${color}-4)` }} aria-label={label} onClick={onClick}>
      {icon ?? <Loader size={iconSize} color="currentColor" />}
      {text && <span>{text}</span>}
    </button>
  );
}
