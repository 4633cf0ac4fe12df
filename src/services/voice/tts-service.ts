import { setting } from '../shell/stored-settings';

/** The till's voice: short Chinese texts, each in place of the one that is still being spoken. */
export class TtsService {
  /** Answers whether it is spoken; nobody needs to wait for it. */
  async speak(text: string): Promise<boolean> {
    const voice = globalThis.speechSynthesis as SpeechSynthesis | undefined;
    if (!text || !voice || !setting('tts_enabled')) return false;
    const utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = 'zh-CN';
    voice.cancel();
    return new Promise((resolve) => {
      utterance.onstart = () => resolve(true);
      utterance.onerror = () => resolve(false);
      voice.speak(utterance);
    });
  }

  dispose(): void {
    globalThis.speechSynthesis?.cancel();
  }
}
