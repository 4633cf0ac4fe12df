/*
 * Draws its children in a small label and hands the colour, grey unless given, to the stylesheet
 * as data-color.
 */
import type { ReactNode } from 'react';
import styles from './badge.module.css';

export type BadgeColor = 'grey' | 'success' | 'warning' | 'danger' | 'info' | 'new';

/** How something stands: `<Badge color="success">{S('…')}</Badge>`. */
export const Badge = ({ color = 'grey', children }: { color?: BadgeColor; children: ReactNode }) => (
  <span className={styles.badge} data-color={color}>
    {children}
  </span>
);
