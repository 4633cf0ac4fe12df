import styles from './tap-shield.module.css';

/**
 * For a part of a page in which something else can come under the finger, uncalled or after a double tap: with each new `of`
 * it takes no tap for a moment. The part needs a position of its own.
 */
export const TapShield = ({ of }: { of: string | number | boolean }) => <div key={String(of)} className={styles.shield} />;
