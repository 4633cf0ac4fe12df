/*
 * One sale is paid in cash and announced, then a spoken question asks for the day's takings, which
 * are that same sale. Sound is replaced inside the page: an oscillator acts as the speaker, and a
 * list keeps each text handed to speech output. The test reads the end of that list to learn what
 * was said last.
 */
import { expect } from 'vitest';
import { connectOutsideServices } from '../demo/outside-services';
import { browserTest, logIn, openContext, scanCode, serveTill } from './browser';
import { payInCash } from './keyboard-cashier';

/** A room in which somebody speaks for a second, and a voice that keeps what it is given to say. */
function furnishRoom(): void {
  const said: string[] = [];
  class Utterance {
    onstart: (() => void) | null = null;
    onend: (() => void) | null = null;
    constructor(readonly text: string) {}
  }
  const speak = (utterance: Utterance): void => {
    said.push(utterance.text);
    // Deferred, so that speak returns before the handlers run, as with a real voice.
    setTimeout(() => (utterance.onstart?.(), utterance.onend?.()));
  };
  const speechSynthesis = { getVoices: () => [{ name: 'voice', lang: 'zh-CN' }], speak, cancel: () => undefined };
  // In a browser speechSynthesis is a property without a setter, so it has to be redefined, not
  // assigned.
  for (const [name, value] of Object.entries({ said, speechSynthesis, SpeechSynthesisUtterance: Utterance })) Object.defineProperty(globalThis, name, { value });
  navigator.mediaDevices.getUserMedia = async () => {
    const room = new AudioContext();
    const microphone = room.createMediaStreamDestination();
    const speaker = new OscillatorNode(room, { frequency: 300 });
    speaker.connect(microphone);
    // Silence, a tone from second 1 to second 2, then silence again, which is what lets the
    // recording end.
    speaker.start(room.currentTime + 1);
    speaker.stop(room.currentTime + 2);
    return microphone.stream;
  };
}

browserTest('the till says what was paid, and whoever asks it aloud hears the takings', async () => {
  const { address, demo, machine } = await serveTill();
  await connectOutsideServices(demo.url, machine.preferences);
  const page = await (await openContext()).newPage();
  // Must come before goto. The function is sent to the page as source text, so it can use nothing
  // from outside its own body.
  await page.addInitScript(furnishRoom);
  await page.goto(address, { waitUntil: 'commit' });
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const lastSaid = (): Promise<string | undefined> => page.evaluate(() => (globalThis as unknown as { said: string[] }).said.at(-1));

  await scanCode(page, demo.control.shop().records('products').find({ product_name: '砧板' })!.barcode);
  await page.locator('ol li', { hasText: '砧板' }).waitFor();
  await payInCash(page);
  await expect.poll(lastSaid).toBe('付款成功，现金支付35点8元');

  // The recording ends by itself, once the speaker has been quiet for a while.
  await page.getByRole('button', { name: '语音提问' }).click();
  await expect.poll(lastSaid).toBe('今天营业额35.80元，共1单');
});
