import { setting } from '../shell/stored-settings';

/** How long a text may take to begin, and the machine to name its voices. */
const patience = 3000;

/** The till's voice: short Chinese texts, each in place of the one that is still being spoken. */
export class TtsService {
  /** Off once nothing Chinese could be spoken. */
  isAvailable = 'speechSynthesis' in globalThis;

  /** Answers whether it is spoken; nobody needs to wait for it. */
  async speak(text: string): Promise<boolean> {
    return Boolean(text) && setting('tts_enabled') && this.say(text);
  }

  /** The voices that the machine has, for whoever looks for the reason of a silence. */
  get diagnostics(): string {
    const voices = this.engine?.getVoices() ?? [];
    const chinese = voices.filter(({ lang }) => /^zh/i.test(lang));
    return `引擎 ${voices.length} 个，中文 ${chinese.length} 个${chinese[0] ? `（${chinese[0].name}）` : ''}`;
  }

  async restart(): Promise<boolean> {
    this.engine?.cancel();
    this.isAvailable = await this.hasVoices();
    return this.isAvailable;
  }

  async testSpeak(): Promise<boolean> {
    this.isAvailable = (await this.hasVoices()) && (await this.say('语音播报测试'));
    return this.isAvailable;
  }

  dispose(): void {
    this.engine?.cancel();
  }

  private get engine(): SpeechSynthesis | undefined {
    return globalThis.speechSynthesis;
  }

  /** Browsers name their voices some time after the start. */
  private async hasVoices(): Promise<boolean> {
    const { engine } = this;
    if (!engine) return false;
    if (engine.getVoices().length) return true;
    await new Promise((resolve) => {
      engine.addEventListener('voiceschanged', resolve, { once: true });
      setTimeout(resolve, patience);
    });
    return engine.getVoices().length > 0;
  }

  private say(text: string): Promise<boolean> {
    const { engine } = this;
    if (!engine) return Promise.resolve(false);
    const utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = 'zh-CN';
    if (engine.speaking || engine.pending) engine.cancel();
    return new Promise((resolve) => {
      utterance.onstart = () => resolve(true);
      utterance.onerror = () => resolve(false);
      setTimeout(() => resolve(false), patience);
      engine.speak(utterance);
    });
  }
}
