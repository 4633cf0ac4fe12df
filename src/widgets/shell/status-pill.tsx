import type { CSSProperties, ReactNode } from 'react';
import { Wheel } from '../kit/wheel';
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
  const shades = { '--on-dark': `var(--mantine-color-${color}-3)`, '--on-light': `var(--mantine-color-${color}-8)` } as CSSProperties;
  return (
    <button type="button" className={text ? styles.labelled : styles.pill} style={shades} aria-label={label} onClick={onClick}>
      {icon ?? <Wheel size={iconSize} />}
      {text && <span className={styles.text}>{text}</span>}
    </button>
  );
}
