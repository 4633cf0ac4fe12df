import styles from './wheel.module.css';

/** Turns while something is awaited, in the colour of the text beside it. */
export const Wheel = ({ size = 24 }: { size?: number }) => <span className={styles.wheel} style={{ flex: 'none', width: size, height: size }} aria-hidden />;
