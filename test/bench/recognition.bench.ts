/*
 * Measures how soon a till offers the right goods once they lie on the scale, with a thousand
 * other products already taught. The feature store is filled on disk before the till opens on the
 * same data folder; bananas are then picked by hand once, and after that laid on the scale seven
 * times while the page is slowed. A script installed before loading times the worker and the
 * frames. Both measurements take medians from this one run.
 */
import { FeatureStore } from '../../src/services/recognition/feature-store';
import { logIn, openTill } from '../browser';
import { measure } from '../measure';
import { startTill, temporaryFolder } from '../till';

const taught = 1000;
const samples = 20;
const slowed = 6;
const rounds = 7;
/** Milliseconds after which a weight counts as steady. */
const stillFor = 300;

/** Goods that look like nothing on earth, and like no other of them. */
async function teachMany(data: string): Promise<void> {
  await startTill({ data });
  const store = new FeatureStore('builtin');
  // A uniform value of width 1 has a variance of 1/12, so the factor brings each component to
  // 1/512, and 512 of them give a vector whose length is about 1. Random directions in so many
  // dimensions are nearly at right angles, so the goods do not resemble one another.
  const look = (): Float32Array => Float32Array.from({ length: 512 }, () => (Math.random() - 0.5) * Math.sqrt(12 / 512));
  for (let sku = 1; sku <= taught; sku++) await store.add(`900000${sku}`, `商品${sku}`, Array.from({ length: samples }, look));
}

/** Before the till is loaded. As text: the compiler of these files would call helpers that the page does not have. */
const clocks = `{
  // Chromium slows only the page down, so what its worker takes is measured by itself.
  const Own = Worker;
  window.Worker = class extends Own {
    postMessage(message, transfer) {
      if (message?.[0] !== 'recognise') return super.postMessage(message, transfer);
      const { port1, port2 } = new MessageChannel();
      const asked = performance.now();
      port1.onmessage = ({ data }) => {
        window.workerTime = performance.now() - asked;
        transfer[0].postMessage(data);
      };
      super.postMessage(message, [port2]);
    }
  };
  window.timeOffer = () => new Promise((resolve) => {
    let weighedAt = 0;
    const scale = new MutationObserver(() => (weighedAt = performance.now()));
    scale.observe(document.querySelector('footer output'), { subtree: true, childList: true, characterData: true });
    let [last, longest] = [performance.now(), 0];
    requestAnimationFrame(function frame(now) {
      longest = Math.max(longest, now - last);
      last = now;
      if (!document.querySelector('section[aria-label="秤上的商品"] b')) return requestAnimationFrame(frame);
      scale.disconnect();
      resolve({ time: now - weighedAt, workerTime: window.workerTime, longestFrame: longest });
    });
  });
}`;

interface Offer {
  /** Milliseconds from the last change of the weight to the frame with the goods. */
  time: number;
  /**
   * From the request to the worker until its answer, at the worker's full speed.
   */
  workerTime: number;
  longestFrame: number;
}

async function offerBananas(): Promise<Offer[]> {
  const data = temporaryFolder();
  await teachMany(data);
  // The script must run before the till's own code, or the till would create its worker from the
  // class that is not timed.
  const { page, demo } = await openTill({ data, hasPan: true, prepare: (page) => page.addInitScript(clocks) });
  await logIn(page);
  const counter = await page.context().newPage();
  await counter.goto(`${demo.url}/counter`);
  // A page in the background gets few or no animation frames, so the till has to be in front while
  // the counter is operated by clicks from script.
  await page.bringToFront();
  const lay = (name: string) => counter.locator('#goods button', { hasText: name }).evaluate((button: HTMLElement) => button.click());
  const clear = async (): Promise<void> => {
    await lay('拿走');
    // The next round may start only when the scale shows zero again, since a round is timed from a
    // change of the weight.
    await page.getByText('0.000 kg').waitFor();
  };
  const results = page.getByRole('region', { name: '秤上的商品' });
  await lay('香蕉');
  for (const letter of 'XJ') await results.getByRole('button', { name: letter, exact: true }).click();
  await results.locator('button', { hasText: '香蕉' }).first().click();
  await clear();

  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: slowed });
  const offers: Offer[] = [];
  for (let round = 0; round < rounds; round++) {
    // Begun before the goods are laid down, so that the observer sees the weight change.
    const offer = page.evaluate('timeOffer()') as Promise<Offer>;
    await lay('香蕉');
    offers.push(await offer);
    await clear();
  }
  return offers;
}

let offers: Promise<Offer[]> | undefined;
const median = (figures: number[]): number => figures.toSorted((one, other) => one - other)[figures.length >> 1]!;

// The wait for a steady weight is taken off, and the worker's time, counted once at full speed, is
// added five times more. A time of 500 ms with 20 ms in the worker gives 500 - 300 + 5 * 20 = 300.
measure(`goods on the scale offered, ${taught} taught, page and worker slowed six times`, '400 ms', async () =>
  median((await (offers ??= offerBananas())).map(({ time, workerTime }) => time - stillFor + (slowed - 1) * workerTime)));
measure('the longest frame meanwhile, in the median', '50 ms', async () => median((await (offers ??= offerBananas())).map(({ longestFrame }) => longestFrame)));
