import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { saveSettings, setting } from '../shell/stored-settings';
import { browserVoices } from './browser-voices';
import { TerminalVoices } from './terminal-voices';
import { bestFirst, type Voice } from './voice';

/** Milliseconds that a text may take to begin. A voice that stays silent gives way to the next one. */
const patience = 6000;
/** Milliseconds for each character, beyond which a voice that never tells its end counts as done. */
const longestCharacter = 600;

export interface Utterance {
  /** Whether it is heard; false too for one that was cut off before. */
  started: Promise<boolean>;
  /** When it is over, however it went. */
  ended: Promise<void>;
}

/** The till's one voice: each text takes the place of the one that is still being spoken, which is not repeated. */
export class Speech {
  /** When nothing is spoken any longer. */
  silence: Promise<void> = Promise.resolve();
  private current = new AbortController();

  say(text: string): Utterance {
    this.stop();
    const { signal } = (this.current = new AbortController());
    let begin!: (isHeard: boolean) => void;
    const started = new Promise<boolean>((resolve) => (begin = resolve));
    const ended = speak(text, signal, () => begin(true))
      .catch((error: unknown) => debugLog(`🔊 TTS播报失败: ${String(error)}`))
      .finally(() => begin(false));
    // Whoever waits while one text takes the place of another waits for that one too.
    const silence: Promise<void> = ended.then(() => (this.silence === silence ? undefined : this.silence));
    this.silence = silence;
    return { started, ended };
  }

  stop(): void {
    this.current.abort();
  }

  dispose(): void {
    this.stop();
  }
}

async function speak(text: string, signal: AbortSignal, begin: () => void): Promise<void> {
  for (const voice of await findVoices()) {
    if (signal.aborted) return;
    const isHeard = await speakWith(voice, text, signal, begin);
    if (signal.aborted) return;
    if (isHeard) return remember(voice);
    debugLog(`🔊 引擎 ${voice.name} 未发声`);
  }
}

/** Ends with the text, and answers whether it was heard. */
function speakWith(voice: Voice, text: string, signal: AbortSignal, begin: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    let isHeard = false;
    const finish = (): void => {
      clearTimeout(timer);
      signal.removeEventListener('abort', finish);
      cutOff();
      resolve(isHeard);
    };
    const start = (): void => {
      isHeard = true;
      begin();
      clearTimeout(timer);
      timer = setTimeout(finish, patience + text.length * longestCharacter);
    };
    let timer = setTimeout(finish, patience);
    signal.addEventListener('abort', finish);
    const cutOff = voice.say(text, start, finish);
  });
}

async function remember({ name }: Voice): Promise<void> {
  if (setting('tts_verified_engine') !== name) await saveSettings({ tts_verified_engine: name });
}

/** Those of the terminal, where it has any, else the browser's. */
export async function findVoices(): Promise<Voice[]> {
  const own = await shared(TerminalVoices).find();
  return bestFirst(own.length ? own : await browserVoices());
}
