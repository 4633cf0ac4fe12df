import type { ChannelAnswer } from '../../models/channel-answer';
import { pause } from '../../utils/pause';
import { sum } from '../../utils/sum';
import type { Waits } from './channel-times';

export interface FollowOptions {
  waits: Waits;
  /** Ends it at once; what a question under way brings is then left to whoever asks next. */
  signal?: AbortSignal;
  /** Told before the wait for each question; they count from 1. */
  onQuestion?: (number: number) => void;
}

const isFinal = (answer: ChannelAnswer): boolean => answer.state === 'refused' || (answer.state === 'done' && !answer.underWay);

/** Seconds that answers may take together on top of twice the waits: somebody stands there. */
const grace = 60;

/** Asks until the answer is final or all waits have passed, and tells the last answer; null when it was ended before. */
export async function follow(ask: () => Promise<ChannelAnswer>, { waits, signal, onQuestion }: FollowOptions): Promise<ChannelAnswer | null> {
  let answer: ChannelAnswer | null = null;
  const end = performance.now() + (2 * sum(waits) + grace) * 1000;
  for (const [index, seconds] of waits.entries()) {
    if (answer && performance.now() + seconds * 1000 > end) break;
    onQuestion?.(index + 1);
    await pause(seconds * 1000, signal);
    if (signal?.aborted) return null;
    answer = await ask();
    if (signal?.aborted) return null;
    if (isFinal(answer)) break;
  }
  return answer;
}
