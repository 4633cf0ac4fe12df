/*
 * Shows the text of a fill in the colour of its kind, or nothing where there is no fill.
 */
import styles from './label-scales.module.css';
import type { FillState } from './scale-states';

/**
 * With undefined, React leaves the data-color attribute out.
 */
const colors = { waiting: 'warning', running: 'warning', done: 'success', failed: 'danger', skipped: undefined } as const;

/** How a download has gone, in its colour. */
export const Fill = ({ fill }: { fill: FillState | undefined }) =>
  fill ? (
    <p className={styles.state} data-color={colors[fill.kind]}>
      {fill.text}
    </p>
  ) : null;
