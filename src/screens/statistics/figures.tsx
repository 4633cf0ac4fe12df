import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { errorText } from '../../utils/error-text';
import { TouchButton } from '../../widgets/kit/touch-button';
import { Wheel } from '../../widgets/kit/wheel';
import { RefreshIcon } from '../../widgets/shell/icons';
import styles from './figures.module.css';

/** Dark enough to be read on white. */
export const colors = {
  wechat: '#2e7d32',
  alipay: '#1565c0',
  scan: '#c62828',
  cash: '#b84f00',
  violet: '#6a3ab2',
  indigo: '#3949ab',
  pink: '#ad1457',
} as const;

export const Card = ({ title, children }: { title?: string; children: ReactNode }) => (
  <section className={styles.card}>
    {title && <h3 className={styles.title}>{title}</h3>}
    {children}
  </section>
);

/** Two cards side by side, where both find room. */
export const Pair = ({ children }: { children: ReactNode }) => <div className={styles.pair}>{children}</div>;

/** Figures side by side, as many as there are places; on a phone two. */
export const Figures = ({ places, children }: { places: number; children: ReactNode }) => (
  <div className={styles.figures} style={{ '--places': places } as object}>
    {children}
  </div>
);

interface FigureProps {
  label: string;
  value: string;
  unit?: string;
  color?: string;
  /** What stands below it. */
  note?: string;
}

export const Figure = ({ label, value, unit, color, note }: FigureProps) => (
  <div className={styles.figure}>
    <span className={styles.label}>{label}</span>
    <span className={styles.value} style={{ color }}>
      <bdi dir="ltr">{value}</bdi>
      {unit && <small>{unit}</small>}
    </span>
    {note && <small>{note}</small>}
  </div>
);

/** The one amount that matters most. */
export const MainFigure = ({ value, note }: { value: string; note: string }) => (
  <div className={styles.main}>
    <bdi dir="ltr">{value}</bdi>
    <small>{note}</small>
  </div>
);

/** In the place of figures that are on their way, or did not come. */
export const Pending = ({ error, retry }: { error: unknown; retry: () => unknown }) =>
  error ? (
    <div className={styles.pending} role="alert">
      {S('common.load_failed')}: {errorText(error)}
      <TouchButton icon={<RefreshIcon />} onClick={retry}>{S('common.retry')}</TouchButton>
    </div>
  ) : (
    <div className={styles.pending} aria-busy>
      <Wheel size={40} />
    </div>
  );
