import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';

/** What the newest question was answered; a late answer to an older one changes nothing. It is loading from the start: most are asked as soon as they are shown. */
export class Latest<Answer> {
  answer: Answer | null = null;
  error: unknown = null;
  isLoading = true;
  private question: AbortController | null = null;

  /** `keeps`: what was answered before stays in sight beside a failure. */
  constructor(private readonly keeps = false) {
    makeAutoObservable<this, 'question' | 'keeps'>(this, { answer: observableRef, error: observableRef, question: false, keeps: false }, { deep: false });
  }

  /** What is at hand is drawn at once, together with the question. */
  async ask(read: (signal: AbortSignal) => Answer | Promise<Answer>): Promise<void> {
    this.dispose();
    const question = new AbortController();
    this.question = question;
    this.isLoading = true;
    if (!this.keeps || !this.answer) this.error = null;
    const settle = (result: Pick<Partial<this>, 'answer' | 'error'>): void => {
      if (!question.signal.aborted) runInAction(() => Object.assign(this, { isLoading: false, error: null }, result));
    };
    try {
      const given = read(question.signal);
      settle({ answer: given instanceof Promise ? await given : given });
    } catch (error) {
      if (question.signal.aborted) return;
      debugLog(`❌ 数据加载失败: ${errorText(error)}`);
      settle(this.keeps ? { error } : { answer: null, error });
    }
  }

  dispose(): void {
    this.question?.abort();
  }
}
