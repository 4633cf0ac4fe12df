import { debugLog } from '../../utils/debug-logger';
import { saveSettings, setting } from '../shell/stored-settings';

/** Milliseconds that a text may take to begin. A voice that stays silent gives way to the next one. */
const patience = 6000;
/** Browsers name their voices some time after the start. */
const voicesWithin = 3000;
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
    this.silence = ended;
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
function speakWith(voice: SpeechSynthesisVoice, text: string, signal: AbortSignal, begin: () => void): Promise<boolean> {
  const { speechSynthesis: engine } = globalThis;
  const utterance = new SpeechSynthesisUtterance(text);
  utterance.voice = voice;
  utterance.lang = voice.lang;
  // Half is the usual speed.
  utterance.rate = setting('tts_speech_rate') * 2;
  utterance.volume = Math.min(1, Math.max(0, setting('tts_volume')));
  return new Promise((resolve) => {
    let isHeard = false;
    const finish = (): void => {
      // The browser tells later that it was cut off: by then another text is spoken.
      utterance.onstart = utterance.onend = utterance.onerror = null;
      clearTimeout(timer);
      signal.removeEventListener('abort', finish);
      if (engine.speaking || engine.pending) engine.cancel();
      resolve(isHeard);
    };
    let timer = setTimeout(finish, patience);
    signal.addEventListener('abort', finish);
    utterance.onstart = () => {
      isHeard = true;
      begin();
      clearTimeout(timer);
      timer = setTimeout(finish, patience + text.length * longestCharacter);
    };
    utterance.onend = finish;
    utterance.onerror = finish;
    engine.speak(utterance);
  });
}

async function remember({ name }: SpeechSynthesisVoice): Promise<void> {
  if (setting('tts_verified_engine') !== name) await saveSettings({ tts_verified_engine: name });
}

/** Those that speak Chinese: first the one that was heard before, then those that are known to be good. */
export async function findVoices(): Promise<SpeechSynthesisVoice[]> {
  const rank = ({ name }: SpeechSynthesisVoice): number => [name === setting('tts_verified_engine'), name.includes('google'), name.includes('iflytek'), true].indexOf(true);
  return (await allVoices()).filter(({ lang }) => /^(zh|cmn)(?!.*hk)/i.test(lang)).sort((one, other) => rank(one) - rank(other));
}

async function allVoices(): Promise<SpeechSynthesisVoice[]> {
  const { speechSynthesis: engine } = globalThis;
  if (!engine) return [];
  if (!engine.getVoices().length && !isAsked) {
    isAsked = true;
    await new Promise((resolve) => {
      engine.addEventListener('voiceschanged', resolve, { once: true });
      setTimeout(resolve, voicesWithin);
    });
  }
  return engine.getVoices();
}

/** A machine without voices is waited for once. */
let isAsked = false;
