/*
 * Shows the talk with the voice assistant as a list of messages and takes questions by voice, by
 * typing or by F12. Spoken questions go through the shared VoiceQueryService, and their answers
 * arrive when its last answer changes; typed ones are sent from here, and their response is
 * awaited directly. The messages belong to the dialog and begin anew with the welcome each time it
 * is mounted.
 */
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { type QueryAnswer, VoiceQueryService } from '../../services/voice/voice-query-service';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { MicrophoneIcon } from '../shell/icons';
import { useKeys } from '../shell/keys/keyboard';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { MicrophoneButton } from './microphone-button';
import styles from './voice-query.module.css';

interface Message {
  /**
   * Serves as the React key, so it must be unique in the list.
   */
  id: number;
  text: string;
  isQuestion: boolean;
}

/** What was asked and answered while it is open; questions can be typed here too, and are then answered in writing. */
export const VoiceQueryDialog = observer(function VoiceQueryDialog() {
  const service = shared(VoiceQueryService);
  const [messages, setMessages] = useState<readonly Message[]>([{ id: 0, text: S('voice.welcome'), isQuestion: false }]);
  const [typed, setTyped] = useState('');
  const end = useRef<HTMLDivElement>(null);
  // Works on the newest list and not on that of the render, so two calls in a row both land: after
  // the welcome with id 0, a question gets 1 and its answer 2. The length is a unique id only
  // because messages are never removed.
  const add = (text: string, isQuestion = false): void => setMessages((all) => [...all, { id: all.length, text, isQuestion }]);
  const addAnswered = ({ query, response }: QueryAnswer): void => {
    add(query, true);
    add(response);
  };
  // Runs on changes only, so an answer given before the dialog opened is not repeated. The
  // returned disposer ends the watching at unmount.
  useEffect(() => reaction(() => service.last, (last) => last && addAnswered(last)), [service]);
  useEffect(() => void end.current?.scrollIntoView({ behavior: 'smooth' }), [messages]);
  // The comma expression starts the service and yields true for F12; any other key yields false.
  useKeys(({ key }) => key === 'F12' && (void service.triggerWakeup(), true));

  const send = async (): Promise<void> => {
    // A question of nothing but spaces is dropped, and the field keeps them.
    const question = typed.trim();
    if (!question) return;
    setTyped('');
    // Added before the wait, so the question stands there while its answer is being worked out.
    add(question, true);
    add((await service.processQuery(question)).response);
  };
  return (
    <DialogFrame title={S('voice.assistant')} icon={<MicrophoneIcon size={24} />} width={420} height={550} onConfirm={() => void send()}>
      <div className={styles.dialog}>
        <p className={styles.hint}>{S('voice.assistant_hint')}</p>
        <div className={styles.conversation}>
          {messages.map(({ id, text, isQuestion }) => (
            <p key={id} className={styles.message} data-question={isQuestion || undefined} dir="auto">
              {text}
            </p>
          ))}
          <div ref={end} />
        </div>
        {service.state !== 'idle' && (
          <p className={styles.status} role="status">
            {service.state === 'listening' ? <span className={styles.dot} /> : <Wheel size={16} />}
            {service.status}
          </p>
        )}
        <div className={styles.entry}>
          <input ref={allowSystemKeyboard} value={typed} onChange={({ target }) => setTyped(target.value)} placeholder={S('voice.enter')} aria-label={S('voice.enter')} />
          <TouchButton onClick={send}>{S('voice.send')}</TouchButton>
          <MicrophoneButton />
        </div>
        <p className={styles.hint}>{S('voice.hint')}</p>
      </div>
    </DialogFrame>
  );
});
