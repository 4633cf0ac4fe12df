import type { ChannelAnswer } from '../../models/channel-answer';
import { pause } from '../../utils/pause';
import type { Waits } from './channel-times';

export interface FollowOptions {
  waits: Waits;
  /** Ends it at once; what a question under way brings is then left to whoever asks next. */
  signal?: AbortSignal;
  /** Told before the wait for each question; they count from 1. */
  onQuestion?: (number: number) => void;
}

const isFinal = (answer: ChannelAnswer): boolean => answer.state === 'refused' || (answer.state === 'done' && !answer.underWay);

/** Asks until the answer is final or all waits have passed, and tells the last answer; null when it was ended before. */
export async function follow(ask: () => Promise<ChannelAnswer>, { waits, signal, onQuestion }: FollowOptions): Promise<ChannelAnswer | null> {
  let answer: ChannelAnswer | null = null;
  for (const [index, seconds] of waits.entries()) {
    onQuestion?.(index + 1);
    await pause(seconds * 1000, signal);
    if (signal?.aborted) return null;
    answer = await ask();
    if (signal?.aborted) return null;
    if (isFinal(answer)) break;
  }
  return answer;
}
