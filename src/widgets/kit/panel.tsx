import type { ReactNode } from 'react';
import styles from './panel.module.css';

interface PanelProps {
  icon?: ReactNode;
  title: ReactNode;
  /** At the end of the title's line. */
  actions?: ReactNode;
  /** Of what it is about: its title is white then. */
  color?: string;
  /** One of several beside each other: its title is smaller. */
  isSide?: boolean;
  children: ReactNode;
}

/** A white sheet that fills its place: title and buttons above, whatever it shows below. */
export const Panel = ({ icon, title, actions, color, isSide, children }: PanelProps) => (
  <section className={styles.panel} data-side={isSide || undefined}>
    <header style={{ background: color }} data-colored={color !== undefined || undefined}>
      {icon}
      <h2>{title}</h2>
      {actions}
    </header>
    {children}
  </section>
);
