/*
 * Offers the microphone as a button, an icon and a plain function, so that other widgets can reuse
 * each alone. All of them look up the one shared VoiceQueryService, whose state decides both the
 * picture and what a tap does.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { VoiceQueryService } from '../../services/voice/voice-query-service';
import { shared } from '../../utils/registry';
import { Wheel } from '../kit/wheel';
import { MicrophoneIcon, StopIcon } from '../shell/icons';
import styles from './voice-query.module.css';

/** Begins a question, or ends it. */
export const listen = (): void => {
  const service = shared(VoiceQueryService);
  // Only 'listening' is ended by a tap; in every other state, 'processing' included, the service
  // is asked to start.
  if (service.state === 'listening') void service.stopListening();
  else void service.startListening();
};

/** Its colour tells what a tap does. */
export const MicrophoneButton = observer(function MicrophoneButton() {
  const { state } = shared(VoiceQueryService);
  return (
    <button type="button" className={styles.microphone} data-state={state} onClick={listen} aria-label={S('voice.speak')}>
      <StateIcon />
    </button>
  );
});

export const StateIcon = observer(function StateIcon() {
  const { state } = shared(VoiceQueryService);
  if (state === 'processing') return <Wheel size={24} />;
  return state === 'listening' ? <StopIcon size={24} /> : <MicrophoneIcon size={24} />;
});
