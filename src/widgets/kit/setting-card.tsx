import { Switch } from '@mantine/core';
import type { ReactNode } from 'react';
import styles from './setting-card.module.css';

interface SettingProps {
  title: ReactNode;
  /** Names the switch where the title is more than words. */
  label?: string;
  icon?: ReactNode;
  /** What it does, in a line. */
  hint?: ReactNode;
  /** Absent where there is nothing to switch. */
  isOn?: boolean;
  onSwitch?: (isOn: boolean) => unknown;
  disabled?: boolean;
  /** At the end, where there is no switch. */
  end?: ReactNode;
}

/** A card of the settings: what it is about and its switch above, what depends on it below a line. It acts at once. */
export const SettingCard = ({ children, ...head }: SettingProps & { children?: ReactNode }) => (
  <section className={styles.card}>
    <Setting {...head} />
    {children && <div className={styles.below}>{children}</div>}
  </section>
);

/** One more setting with a title of its own in the same card. */
export const Setting = ({ title, label = typeof title === 'string' ? title : undefined, icon, hint, isOn, onSwitch, disabled, end }: SettingProps) => (
  <div className={styles.setting}>
    <span className={styles.icon}>{icon}</span>
    <b>{title}</b>
    {hint && <small>{hint}</small>}
    <div className={styles.end}>{onSwitch ? <Switch checked={isOn} disabled={disabled} aria-label={label} onChange={({ target }) => void onSwitch(target.checked)} /> : end}</div>
  </div>
);

interface SwitchRowProps {
  label: string;
  isOn: boolean;
  onSwitch: (isOn: boolean) => unknown;
  disabled?: boolean;
}

/** A switch among others: two of them share a line in a `SwitchPair`. */
export const SwitchRow = ({ label, isOn, onSwitch, disabled }: SwitchRowProps) => (
  <label className={styles.row}>
    {label}
    <Switch checked={isOn} disabled={disabled} onChange={({ target }) => void onSwitch(target.checked)} />
  </label>
);

export const SwitchPair = ({ children }: { children: ReactNode }) => <div className={styles.pair}>{children}</div>;
