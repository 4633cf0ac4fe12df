/*
 * Runs the speaking path, from till-voice and TtsService through Speech down to the voices,
 * against a fake browser engine and, in one test, a fake terminal. The engines write what they are
 * told to say into one shared list, so a test can check both the words and the order in which
 * voices were tried. Time is faked: a voice fails by letting its patience run out, so a test moves
 * the clock on before it awaits the result. Ends are fired by hand through the current utterance.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { Order } from '../../models/order';
import { Sale } from '../../models/sale';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import type { SoldSale } from '../checkout/after-sale-steps';
import { saveSettings, setting } from '../shell/stored-settings';
import { spokenAmount } from './spoken-amount';
import { Speech } from './speech';
import { speakOfPayment } from './till-voice';
import { TtsService } from './tts-service';

/**
 * Takes the place of the browser's own class. The callbacks stay null until the code under test
 * sets them, which is why the engine calls them with a question mark.
 */
class Utterance {
  voice!: { name: string };
  onstart: (() => void) | null = null;
  onend: (() => void) | null = null;
  onerror: (() => void) | null = null;
  constructor(readonly text: string) {}
}

/** What was said, by whom. A voice that is not heard takes the text and stays silent. */
const said: string[] = [];
let current: Utterance | null = null;
const engine = {
  // Stays true after a test fires onend by hand; cancel or the next beforeEach clears it.
  get speaking() {
    return current !== null;
  },
  pending: false,
  // The last word of each name serves as its language, so 'iflytek zh_CN' also covers the spelling
  // with an underscore.
  getVoices: () => ['plain zh-CN', 'silent google zh-CN', 'Anna de-DE', 'iflytek zh_CN', 'hk zh-HK'].map((name) => ({ name, lang: name.split(' ').at(-1)! })),
  speak(utterance: Utterance) {
    current = utterance;
    said.push(`${utterance.voice.name}: ${utterance.text}`);
    if (!utterance.voice.name.includes('silent')) utterance.onstart?.();
  },
  cancel() {
    // Kept aside because a new utterance may be current by the time the delayed error is sent.
    const cut = current;
    current = null;
    // As browsers do: later.
    setTimeout(() => cut?.onerror?.());
  },
};

// The till starts on the real clock; the timers are faked only afterwards.
beforeEach(async () => {
  await startTill();
  vi.useFakeTimers();
  vi.stubGlobal('speechSynthesis', engine);
  vi.stubGlobal('SpeechSynthesisUtterance', Utterance);
  said.length = 0;
  current = null;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a silent voice gives way to the next one, which is remembered', async () => {
  const heard = shared(TtsService).speak('一');
  // As long as the patience in Speech: the silent voice is given up at 6000 and the next one
  // starts at once. With less, the await below would hang on a clock that stands still.
  await vi.advanceTimersByTimeAsync(6000);
  expect(await heard).toBe(true);
  expect(said).toEqual(['silent google zh-CN: 一', 'iflytek zh_CN: 一']);
  current!.onend!();
  await vi.waitFor(() => expect(setting('tts_verified_engine')).toBe('iflytek zh_CN'));
  await shared(TtsService).speak('二');
  expect(said.at(-1)).toBe('iflytek zh_CN: 二');
});

test('a text that is cut off ends at once and is not repeated by another voice', async () => {
  const first = shared(Speech).say('旧');
  // Lets the first text reach the engine. Cut off any sooner, it might never appear in the list.
  await vi.advanceTimersByTimeAsync(10);
  await saveSettings({ tts_verified_engine: 'plain zh-CN' });
  const second = shared(Speech).say('新');
  // The clock is not moved here: the abort itself ends the text, without the engine's later
  // onerror.
  await first.ended;
  expect(await first.started).toBe(false);
  expect(await second.started).toBe(true);
  // Longer than the patience of 6000, so a timer left over from the old text would show up as a
  // second voice saying it.
  await vi.advanceTimersByTimeAsync(7000);
  expect(said).toEqual(['silent google zh-CN: 旧', 'plain zh-CN: 新']);
});

test('whoever waits for silence waits for the text that took the place of another, too', async () => {
  await saveSettings({ tts_verified_engine: 'plain zh-CN' });
  shared(Speech).say('旧');
  await vi.advanceTimersByTimeAsync(10);
  let isSilent = false;
  // Taken while the old text is current, so this promise has to pass on to the one that the new
  // text sets.
  void shared(Speech).silence.then(() => (isSilent = true));
  shared(Speech).say('新');
  await vi.advanceTimersByTimeAsync(10);
  expect(isSilent).toBe(false);
  current!.onend!();
  await vi.waitFor(() => expect(isSilent).toBe(true));
});

test('a terminal speaks with its own engine: the first that knows Chinese and is heard', async () => {
  const tellPage = new Set<(news: { id: string; state: 'started' | 'ended' }) => void>();
  let chosen = '';
  Object.assign(platform, {
    on: (_name: string, listener: never) => (tellPage.add(listener), () => tellPage.delete(listener)),
    textToSpeech: {
      engines: async () => ['plain', 'com.iflytek.tts', 'com.google.deaf', 'com.google.tts'],
      select: async (engine: string) => void (chosen = engine),
      // Answers for the engine selected last, and knows just the second of the three codes that
      // are tried.
      isLanguageAvailable: async (code: string) => (chosen === 'com.google.deaf' ? 0 : Number(code === 'zh_CN')),
      async speak({ id, text }: { id: string; text: string }) {
        said.push(`${chosen}: ${text}`);
        // This engine takes the text, as the 1 below tells, but never reports a start.
        if (chosen !== 'com.google.tts') tellPage.forEach((tell) => tell({ id, state: 'started' }));
        return 1;
      },
      stop: async () => undefined,
    },
  });
  const heard = shared(TtsService).speak('一');
  // Four engines are tried at 800 each, which makes 3200; the silent one uses up 6000, and
  // selecting the next takes 800 more: 10000 in all.
  await vi.advanceTimersByTimeAsync(11_000);
  expect([await heard, said]).toEqual([true, ['com.google.tts: 一', 'com.iflytek.tts: 一']]);
  shared(Speech).stop();
  // Stopping removes the listener in the same call, so nothing needs to be awaited.
  expect(tellPage.size).toBe(0);
});

// Of 3.5 change, 0.5 goes to the card: 350 less 50 cents leaves 3 yuan. The method 'mixed' has no
// words of its own and is told as 支付.
test('what was paid in all is told with the change, less the coins that go to the card, and only where the shop wants it', async () => {
  await saveSettings({ tts_verified_engine: 'plain zh-CN' });
  const order = Order.create({ orderNo: 'A1', totalAmount: 56.5, finalAmount: 56.5, paidAmount: 60, changeAmount: 3.5, paymentMethod: 'mixed', status: 'paid', items: [] });
  const moves = [{ purpose: { kind: 'member', move: { kind: 'change', amount: 0.5 } } }];
  speakOfPayment({ sale: Sale.begin('touch'), order, moves, atTill: true } as unknown as SoldSale);
  await vi.waitFor(() => expect(said).toEqual(['plain zh-CN: 付款成功，支付60元，找零 3元']));
  await saveSettings({ tts_speak_payment_amount: false });
  expect(await shared(TtsService).speakCheckoutSuccess('cash', 50)).toBe(false);
});

test.each([
  [12, '12元'],
  [12.5, '12点5元'],
  [12.05, '12点零五元'],
  [0.35, '0点三五元'],
])('%d is said as %s', (yuan, words) => expect(spokenAmount(yuan)).toBe(words));
