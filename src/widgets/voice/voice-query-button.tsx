/*
 * Draws the floating microphone button and joins two gestures on it. Both lead to the same shared
 * VoiceQueryService, so a question begun here is also seen by the dialog.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { VoiceQueryService } from '../../services/voice/voice-query-service';
import { shared } from '../../utils/registry';
import { useLongPress } from '../kit/long-press';
import { ask } from '../shell/layers/navigator';
import { listen, StateIcon } from './microphone-button';
import { VoiceQueryDialog } from './voice-query-dialog';
import styles from './voice-query.module.css';

/** Above the till: a tap asks aloud, a press that lasts opens the conversation. */
export const VoiceQueryFloatingButton = observer(function VoiceQueryFloatingButton() {
  const { state } = shared(VoiceQueryService);
  // The hook gets the tap first and the long press second, and returns the handlers that are
  // spread onto the button.
  const presses = useLongPress(listen, () => void ask(VoiceQueryDialog, {}));
  return (
    <button type="button" className={`${styles.microphone} ${styles.floating}`} data-state={state} title={S('voice.button')} aria-label={S('voice.speak')} {...presses}>
      <StateIcon />
    </button>
  );
});
