import type { ComponentProps } from 'react';
import styles from './icon-button.module.css';

/** Nothing but a sign: `aria-label` tells what it does. */
export const IconButton = ({ className = '', ...rest }: ComponentProps<'button'> & { 'aria-label': string }) => <button type="button" className={`${styles.button} ${className}`} {...rest} />;
