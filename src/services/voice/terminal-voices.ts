import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { setting } from '../shell/stored-settings';
import { bestFirst, type Voice } from './voice';

/** Milliseconds that an engine needs after it says that it is ready. */
const breath = 800;

/** The engines that a terminal has of its own. Only the chosen one speaks, or knows its languages. */
export class TerminalVoices {
  private known: Promise<Voice[]> | null = null;
  private chosen = '';
  private ready: Promise<unknown> = Promise.resolve();

  find(): Promise<Voice[]> {
    this.known ??= this.look().catch((error: unknown) => {
      debugLog(`🔊 TTS引擎: ${String(error)}`);
      return [];
    });
    return this.known;
  }

  /** They may have been installed, or taken away, since they were looked for. */
  forget(): void {
    this.known = null;
    this.chosen = '';
  }

  private async look(): Promise<Voice[]> {
    const engines = (await platform.textToSpeech.engines()).map((name) => ({ name }));
    const voices: Voice[] = [];
    // The best comes last, and so stays chosen.
    for (const { name } of bestFirst(engines).toReversed()) {
      if (await this.speaksChinese(name)) voices.push({ name, say: (text, begin, end) => this.say(name, text, begin, end) });
    }
    return voices;
  }

  private async speaksChinese(engine: string): Promise<boolean> {
    try {
      await this.choose(engine);
      for (const code of ['zh-CN', 'zh_CN', 'zh']) if (Number(await platform.textToSpeech.isLanguageAvailable(code)) === 1) return true;
    } catch (error) {
      debugLog(`🔊 TTS引擎 ${engine}: ${String(error)}`);
    }
    return false;
  }

  private choose(engine: string): Promise<unknown> {
    if (engine !== this.chosen) {
      this.chosen = engine;
      this.ready = platform.textToSpeech.select(engine).then(() => pause(breath));
    }
    return this.ready;
  }

  private say(engine: string, text: string, begin: () => void, end: () => void): () => void {
    const id = crypto.randomUUID();
    const forget = platform.on('textToSpeech.news', (news) => news.id === id && (news.state === 'started' ? begin() : end()));
    let isCutOff = false;
    const speak = async (): Promise<void> => {
      await this.choose(engine);
      if (isCutOff) return;
      const isTaken = await platform.textToSpeech.speak({ id, text, language: 'zh-CN', rate: setting('tts_speech_rate'), volume: setting('tts_volume') });
      if (!isTaken) end();
    };
    speak().catch(end);
    return () => {
      isCutOff = true;
      forget();
      void platform.textToSpeech.stop().catch(() => undefined);
    };
  }
}
