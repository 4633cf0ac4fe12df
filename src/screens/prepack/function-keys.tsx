/*
 * Lays out the function keys and passes each press to the station's state or to a dialog. Keys of
 * a mode show as pressed while it is active, and settings decide whether the pricing ones can be
 * used.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { setting } from '../../services/shell/stored-settings';
import type { AiRecognitionScaleDialogState, OperationMode } from './ai-recognition-scale-dialog-state';
import styles from './function-keys.module.css';
import { openStationSettings } from './station-settings-dialog';

/**
 * Everything but the content and the action is optional; a key is allowed unless told otherwise.
 */
interface FunctionKeyProps {
  children: ReactNode;
  /**
   * The result is unknown because some handlers return a promise; the key drops it, so each
   * handler has to report its own failures.
   */
  onPress: () => unknown;
  isActive?: boolean;
  isAllowed?: boolean;
  closes?: boolean;
}

/**
 * Left undefined, isActive gives no aria-pressed at all, so a plain key is not announced as a
 * toggle that is off.
 */
const FunctionKey = ({ children, onPress, isActive, isAllowed = true, closes }: FunctionKeyProps) => (
  <div className={styles.place}>
    <button type="button" aria-pressed={isActive} data-closes={closes} disabled={!isAllowed} onClick={() => void onPress()}>
      {children}
    </button>
  </div>
);

/** What the station can do besides labelling the goods that are tapped. */
export const FunctionKeys = observer(function FunctionKeys({ state, onClose }: { state: AiRecognitionScaleDialogState; onClose: () => void }) {
  // Read while the observer renders, so a change of mode, lock or count redraws the keys.
  const { operationMode, copiedProduct, copyCount } = state;
  // Gives the two properties that mode keys share. The press goes through setOperationMode, so a
  // second press on a lit key leaves the mode. The copy key does not use this: it lights up for
  // locked goods, not for the mode in which they are chosen.
  const modeKey = (mode: Exclude<OperationMode, 'none'>) => ({ isActive: operationMode === mode, onPress: () => state.setOperationMode(mode) });
  return (
    <div className={styles.keys}>
      <FunctionKey onPress={openStationSettings}>{S('dialogs.ai_scale.settings')}</FunctionKey>
      <FunctionKey onPress={onClose} closes>
        {S('dialogs.ai_scale.close')}
      </FunctionKey>
      <FunctionKey onPress={state.handleTare}>{S('dialogs.ai_scale.tare')}</FunctionKey>
      <FunctionKey onPress={state.handleFeedPaper}>{S('dialogs.ai_scale.feed_paper')}</FunctionKey>
      <FunctionKey onPress={state.handleZero}>{S('dialogs.ai_scale.zero')}</FunctionKey>
      <FunctionKey {...modeKey('tempPrice')} isAllowed={setting('ai_scale_allow_temp_price')}>
        {S('dialogs.ai_scale.temp_price')}
      </FunctionKey>
      <FunctionKey isActive={copiedProduct !== null} onPress={state.handleCopyButton}>
        {copiedProduct ? S('dialogs.ai_scale.copy_with_count', { count: copyCount }) : S('dialogs.ai_scale.copy')}
      </FunctionKey>
      <FunctionKey {...modeKey('permanentPrice')} isAllowed={setting('ai_scale_allow_permanent_price')}>
        {S('dialogs.ai_scale.perm_price')}
      </FunctionKey>
      <FunctionKey onPress={state.handleReprintLast}>{S('dialogs.ai_scale.reprint_last')}</FunctionKey>
      <FunctionKey {...modeKey('modifyTotal')} isAllowed={setting('ai_scale_allow_modify_total')}>
        {S('dialogs.ai_scale.modify_total')}
      </FunctionKey>
    </div>
  );
});
