import { setting } from '../shell/stored-settings';

/** One of the voices that a machine has, for Chinese. */
export interface Voice {
  name: string;
  /** Says when the text begins to be heard, and when it is over or has failed. Answers what cuts it off. */
  say(text: string, begin: () => void, end: () => void): () => void;
}

/** The one that was heard before, then those that are known to be good. */
export function bestFirst<Named extends { name: string }>(voices: readonly Named[]): Named[] {
  const rank = ({ name }: Named): number => [name === setting('tts_verified_engine'), name.includes('google'), name.includes('iflytek'), true].indexOf(true);
  return voices.toSorted((one, other) => rank(one) - rank(other));
}
