import { setting } from '../shell/stored-settings';
import type { Voice } from './voice';

/** Browsers name their voices some time after the start. */
const namedWithin = 3000;

export async function browserVoices(): Promise<Voice[]> {
  const voices = (await allVoices()).filter(({ lang }) => /^(zh|cmn)(?!.*hk)/i.test(lang));
  return voices.map((voice) => ({ name: voice.name, say: (text, begin, end) => say(voice, text, begin, end) }));
}

function say(voice: SpeechSynthesisVoice, text: string, begin: () => void, end: () => void): () => void {
  const { speechSynthesis: engine } = globalThis;
  const utterance = new SpeechSynthesisUtterance(text);
  utterance.voice = voice;
  utterance.lang = voice.lang;
  // Half is the usual speed.
  utterance.rate = setting('tts_speech_rate') * 2;
  utterance.volume = Math.min(1, Math.max(0, setting('tts_volume')));
  utterance.onstart = begin;
  utterance.onend = utterance.onerror = end;
  engine.speak(utterance);
  return () => {
    // The browser tells later that it was cut off: by then another text is spoken.
    utterance.onstart = utterance.onend = utterance.onerror = null;
    if (engine.speaking || engine.pending) engine.cancel();
  };
}

async function allVoices(): Promise<SpeechSynthesisVoice[]> {
  const { speechSynthesis: engine } = globalThis;
  if (!engine) return [];
  if (!engine.getVoices().length && !isAsked) {
    isAsked = true;
    await new Promise((resolve) => {
      engine.addEventListener('voiceschanged', resolve, { once: true });
      setTimeout(resolve, namedWithin);
    });
  }
  return engine.getVoices();
}

/** A machine without voices is waited for once. */
let isAsked = false;
