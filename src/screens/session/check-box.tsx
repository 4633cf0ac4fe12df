/*
 * Draws a labelled checkbox whose state the parent owns: a click only reports the wanted value,
 * and the tick follows the checked prop.
 */
import type { ReactNode } from 'react';
import styles from './check-box.module.css';

interface CheckBoxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
}

export const CheckBox = ({ checked, onChange, children }: CheckBoxProps) => (
  <label className={styles.label}>
    <input type="checkbox" className={styles.box} checked={checked} onChange={({ currentTarget }) => onChange(currentTarget.checked)} />
    {children}
  </label>
);
