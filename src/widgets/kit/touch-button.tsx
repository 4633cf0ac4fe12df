import type { ButtonHTMLAttributes, ReactNode } from 'react';
import styles from './touch-button.module.css';
import { useWork } from './use-work';
import { Wheel } from './wheel';

export interface TouchButtonProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onClick' | 'type'> {
  /** `primary` goes on, `go` takes money or finishes, `danger` cannot be undone, `quiet` is seldom wanted, the soft ones do something to one row. */
  kind?: 'primary' | 'go' | 'plain' | 'danger' | 'quiet' | 'soft' | 'softGo' | 'softDanger' | 'softWarning';
  size?: 'small' | 'normal' | 'large';
  icon?: ReactNode;
  /** As wide as the place it stands in. */
  wide?: boolean;
  /** Work that began elsewhere. */
  busy?: boolean;
  /** While the promise that it answers is open the button turns its wheel and takes no second tap. */
  onClick?: () => unknown;
}

/**
 * The button of every page and dialog, at least 44 px high:
 * `<TouchButton kind="danger" icon={<TrashIcon />} onClick={() => remove(order)}>{S('common.delete')}</TouchButton>`
 */
export function TouchButton({ kind = 'plain', size = 'normal', icon, wide, busy = false, disabled, onClick, className = '', children, ...attributes }: TouchButtonProps) {
  const { isWorking, click } = useWork(busy ? undefined : onClick);
  const isBusy = busy || isWorking;
  return (
    <button {...attributes} type="button" className={`${styles.button} ${styles[kind]} ${className}`} data-size={size} data-wide={wide || undefined} aria-busy={isBusy || undefined} disabled={disabled} onClick={click}>
      {isBusy ? <Wheel size={20} /> : icon}
      {children}
    </button>
  );
}
