import { S } from '../../l10n/localization-service';
import styles from './waiting-dialog.module.css';
import { Wheel } from './wheel';

/** While the till does what nobody may interrupt. */
export const WaitingDialog = ({ title }: { title: string }) => (
  <div className={styles.card}>
    <Wheel size={48} />
    <strong>{title}</strong>
    {S('common.please_wait')}
  </div>
);
