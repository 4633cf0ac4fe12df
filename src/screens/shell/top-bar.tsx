/*
 * Draws the bar above the pages of the main frame: page buttons, language, clock, the label
 * printing switch, quick actions, status marks and the window buttons. It keeps no state of its
 * own but reads the frame and the window service, and hands each tap on to them or to a dialog. As
 * an observer it is drawn again when observable values that it has read change.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { WindowService } from '../../services/shell/window-service';
import { Responsive } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { UpdateMark } from '../../widgets/device/offer-update';
import { CloseIcon, MinimizeIcon, PrinterIcon } from '../../widgets/shell/icons';
import { LanguageSelector } from '../../widgets/shell/language-selector';
import { NetworkStatusBar } from '../../widgets/shell/network-status-bar';
import { SyncIndicatorWithLabel } from '../../widgets/shell/sync-indicator';
import { TimeDisplay } from '../../widgets/shell/time-display';
import { closeProgram, leaveTill } from './close-program';
import type { MainFrame } from './main-frame';
import { PageButtons } from './page-buttons';
import { quickActions } from './quick-actions';
import { showSyncStatus } from './sync-status';
import styles from './top-bar.module.css';

export const TopBar = observer(function TopBar({ frame }: { frame: MainFrame }) {
  // Beyond the style of the bar, this drops the text of the network status, shrinks its icon from
  // 18 to 14 and is passed on to the language selector.
  const compact = Responsive.isCompact;
  return (
    <header className={compact ? styles.compact : styles.bar}>
      <h1 className={styles.title}>tamsuAi收银</h1>
      <PageButtons frame={frame} />
      <LanguageSelector compact={compact} />
      <TimeDisplay className={styles.clock} />
      <BarButton label={S('cashier.prepack')} icon={<PrinterIcon size={22} />} color={frame.autoPrintLabel ? '#43A047' : '#607D8B'} pressed={frame.autoPrintLabel} onClick={() => void frame.toggleAutoPrintLabel()} />
      {quickActions.map(({ name, label, Icon, color, run }) => (
        <BarButton key={name} label={label()} icon={<Icon size={22} />} color={color} onClick={() => void run()} />
      ))}
      <UpdateMark closeProgram={closeProgram} />
      <NetworkStatusBar showText={!compact} iconSize={compact ? 14 : 18} />
      <SyncIndicatorWithLabel onTap={() => void showSyncStatus()} />
      {shared(WindowService).isFullScreen && (
        <BarButton label={S('nav.minimize')} icon={<MinimizeIcon size={22} />} color="#607D8B" onClick={() => shared(WindowService).minimize()} />
      )}
      <button type="button" className={styles.close} aria-label={S('nav.close')} onClick={() => void leaveTill()}>
        <CloseIcon size={22} />
        <span className={styles.label}>{S('nav.close')}</span>
      </button>
    </header>
  );
});

interface BarButtonProps {
  /**
   * Serves as the visible text and as the accessible name, so the button keeps its name where the
   * text is hidden.
   */
  label: string;
  icon: ReactNode;
  /**
   * Becomes the background of the button. The label printing switch changes it together with its
   * pressed state.
   */
  color: string;
  /** Only a switch has a state. */
  pressed?: boolean;
  /**
   * Nothing waits for the result. The callers above start their promises with void, so a failure
   * does not come back to the button but surfaces as an unhandled rejection.
   */
  onClick: () => void;
}

/** Small screens have no room for the text beside the icon. */
const BarButton = ({ label, icon, color, pressed, onClick }: BarButtonProps) => (
  <button type="button" className={styles.action} style={{ background: color }} aria-label={label} aria-pressed={pressed} onClick={onClick}>
    {icon}
    <span className={styles.label}>{label}</span>
  </button>
);
