import styles from './tick.module.css';

/** The box of what can be ticked; the button around it, or its row, takes the tap. */
export const Tick = ({ isOn }: { isOn: boolean }) => <i className={styles.tick} data-on={isOn || undefined} />;
