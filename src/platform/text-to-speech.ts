export interface SpokenText {
  /** Told with everything that becomes of it. */
  id: string;
  text: string;
  language: string;
  /** Half is the usual speed. */
  rate: number;
  /** From 0 to 1. */
  volume: number;
}

export interface SpeechNews {
  id: string;
  state: 'started' | 'ended' | 'failed';
}

/** The speech engines of a terminal, of which one is chosen at a time. A machine that has none lists none: its browser may speak. */
export interface TextToSpeechPlatform {
  engines(): Promise<string[]>;
  /** Answers once the engine says that it is ready. */
  select(engine: string): Promise<void>;
  /** Whether the chosen engine speaks it; some answer 1. */
  isLanguageAvailable(language: string): Promise<boolean | number>;
  /** Whether the text was taken. What becomes of it is told by the event `textToSpeech.news`. */
  speak(text: SpokenText): Promise<boolean | number>;
  stop(): Promise<void>;
}
