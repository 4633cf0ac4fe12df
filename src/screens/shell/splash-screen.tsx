/*
 * Draws the start screen from one shared StartProgress. Its message and value are observable, so
 * whoever changes them on the shared object has the screen drawn again.
 */
import { Progress } from '@mantine/core';
import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { shared } from '../../utils/registry';
import { ShopIcon } from '../../widgets/shell/icons';
import styles from './splash-screen.module.css';

/** How far the start has come. */
export class StartProgress {
  message = '正在启动...';
  /** From 0 to 1. */
  value = 0;

  constructor() {
    makeAutoObservable(this);
  }
}

export const SplashScreen = observer(function SplashScreen() {
  // The value runs from 0 to 1, while the bar counts to 100, hence the factor below. The figure
  // beside it is rounded down: 0.999 shows as 99%, and 100% appears only at 1.
  const { message, value } = shared(StartProgress);
  return (
    <main className={styles.screen}>
      <div className={styles.column}>
        <span className={styles.badge}>
          <ShopIcon size={64} />
        </span>
        <h1 className={styles.title}>tamsuAi收银</h1>
        <p className={styles.subtitle}>智能收银系统</p>
        <Progress className={styles.bar} value={value * 100} aria-label={message} />
        <span>{Math.floor(value * 100)}%</span>
        <p>{message}</p>
        <small className={styles.version}>v1.0.0</small>
      </div>
    </main>
  );
});
