import { makeAutoObservable, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, parseJson } from '../../utils/json';
import { pause } from '../../utils/pause';
import { findShared, shared } from '../../utils/registry';
import { tell } from '../shell/notices';
import { AudioRecorderService } from './audio-recorder-service';
import { GlmService, withoutFence } from './glm-service';
import { queryPrompt } from './query-prompt';
import { SpeechEnd } from './speech-end';
import { TtsService } from './tts-service';
import { answerTo } from './voice-answers';

/** Milliseconds. */
const longestQuestion = 15_000;
const greeting = 500;

export interface QueryAnswer {
  success: boolean;
  query: string;
  response: string;
}

/** Answers what is asked aloud, or typed, from the till's own books. */
export class VoiceQueryService {
  state: 'idle' | 'listening' | 'processing' = 'idle';
  /** One line on what goes on. */
  status = '';
  /** What was asked aloud last, with its answer. */
  last: QueryAnswer | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Changes whenever what is asked is no longer wanted. */
  private wanted = {};

  constructor() {
    makeAutoObservable<this, 'timer' | 'wanted'>(this, { timer: false, wanted: false }, { deep: false, autoBind: true });
  }

  async triggerWakeup(): Promise<void> {
    if (this.state !== 'idle') return;
    void shared(TtsService).speak('我在');
    await this.startListening(greeting);
  }

  /** `after` so many milliseconds. */
  async startListening(after = 0): Promise<void> {
    if (this.state !== 'idle') return;
    const { wanted } = this;
    // A tap that comes before the microphone is open must not end what has not begun.
    this.show('processing', S('voice.starting'));
    try {
      if (after) await pause(after);
      await shared(GlmService).init();
      if (wanted !== this.wanted) return;
      if (!shared(GlmService).isConfigured) return this.fail(S('voice.no_key'));
      const end = new SpeechEnd();
      const recorder = shared(AudioRecorderService);
      recorder.onLevel = (level) => end.hear(level) && void this.stopListening();
      await recorder.startRecording(this.cancel);
      this.show('listening', S('voice.listening'));
      this.timer = setTimeout(() => void this.stopListening(), longestQuestion);
    } catch (error) {
      if (wanted === this.wanted) this.fail(S(microphoneFault(error)));
    }
  }

  /** Answers aloud what was heard; null where nobody listened. */
  async stopListening(): Promise<QueryAnswer | null> {
    if (this.state !== 'listening') return null;
    clearTimeout(this.timer);
    const { wanted } = this;
    this.show('processing', S('voice.transcribing'));
    try {
      const query = await hear();
      if (wanted !== this.wanted) return null;
      this.show('processing', S('voice.understanding'));
      const answer = await this.processQuery(query);
      if (wanted !== this.wanted) return null;
      runInAction(() => (this.last = answer));
      this.show('idle', '');
      void this.say(answer.response);
      return answer;
    } catch (error) {
      if (wanted !== this.wanted) return null;
      const response = S('voice.failed', { reason: errorText(error) });
      this.fail(response);
      return { success: false, query: '', response };
    }
  }

  /** Always answers with a text that can be shown. */
  async processQuery(query: string): Promise<QueryAnswer> {
    await shared(GlmService).init();
    if (!shared(GlmService).isConfigured) return { success: false, query, response: S('voice.no_key') };
    const intent = await classify(query);
    if (!intent) return { success: false, query, response: '抱歉，我没有理解您的问题' };
    try {
      return { success: true, query, response: await answerTo(String(intent.type ?? ''), String(intent.keyword ?? '').trim()) };
    } catch (error) {
      debugLog(`❌ 查询失败: ${errorText(error)}`);
      return { success: false, query, response: '查询失败，请稍后再试' };
    }
  }

  /** What was asked gets no answer any more. */
  cancel(): void {
    clearTimeout(this.timer);
    this.wanted = {};
    this.show('idle', '');
  }

  dispose(): void {
    this.cancel();
    void findShared(AudioRecorderService)?.cancelRecording();
  }

  /** Where nothing is heard, it is there to read. */
  private async say(response: string): Promise<void> {
    const { wanted } = this;
    const isHeard = await shared(TtsService).speak(response);
    if (!isHeard && wanted === this.wanted) tell(response, { topic: 'voice' });
  }

  private show(state: VoiceQueryService['state'], status: string): void {
    Object.assign(this, { state, status });
  }

  private fail(message: string): void {
    this.show('idle', '');
    tell(message, { kind: 'warning', topic: 'voice' });
  }
}

/** Why nothing can be recorded. */
export const microphoneFault = (error: unknown): 'voice.no_microphone' | 'voice.microphone_refused' | 'voice.not_recording' => {
  const name = error instanceof Error ? error.name : '';
  if (name === 'NotAllowedError') return 'voice.microphone_refused';
  return name === 'NotFoundError' || name === 'TypeError' ? 'voice.no_microphone' : 'voice.not_recording';
};

/** What was said until now, in writing. Its recording is not kept. */
export async function hear(): Promise<string> {
  const clip = await shared(AudioRecorderService).stopRecording();
  if (!clip) throw new Error(S('voice.nothing_recorded'));
  try {
    const text = (await shared(GlmService).transcribeAudio(clip))?.trim();
    if (!text) throw new Error(S('voice.nothing_heard'));
    return text;
  } finally {
    void platform.files.remove(clip).catch(() => undefined);
  }
}

/** What a question is about, by the language model; null where it can't tell. */
async function classify(query: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const answer = (await shared(GlmService).chatCompletion(queryPrompt, query)) ?? '';
    return objectOf(parseJson(withoutFence(answer)));
  } catch (error) {
    debugLog(`❌ 意图分析失败: ${errorText(error)}`);
    return null;
  }
}
