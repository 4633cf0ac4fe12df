/*
 * Times key presses and barcode scans in a page whose shop holds 50,000 products. One session,
 * `searchShop`, takes all the figures; the measurements at the end share its promise and pick a
 * number each. The shop is filled at full speed, then searched with the processor slowed.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';
import type { KeyTimes } from '../page/catalogue';

/** As a cashier types them: letters of the name, the name, a number of the scales, a whole barcode. */
const typed = ['hfs', '苹果', 'kl500', '可乐', 'sn', '酸奶180g', '1012', '500ml', '6990000400013', 'xyz', '(整箱'];

interface Figures {
  search: KeyTimes;
  library: KeyTimes;
  barcode: number;
}

async function searchShop(): Promise<Figures> {
  const page = await openMachinePage();
  const browser = await page.context().newCDPSession(page);
  const slowDown = (rate: number) => browser.send('Emulation.setCPUThrottlingRate', { rate });
  // The function runs in the page, which can't see this module's variables, so both are handed
  // over as arguments.
  const typeInto = (place: 'search' | 'library') => page.evaluate(async ({ typed, place }) => (await (await window.machine).catalogue()).typeInto(place, typed), { typed, place });

  await page.evaluate(async () => (await (await window.machine).catalogue()).openShop(50_000));
  await slowDown(6);
  const search = await typeInto('search');
  const barcode = await page.evaluate(async () => (await (await window.machine).catalogue()).scanAll());
  // Filling the library isn't timed, so the brake comes off for it and goes on again before its
  // keys.
  await slowDown(1);
  await page.evaluate(async () => (await (await window.machine).catalogue()).fillLibrary());
  await slowDown(6);
  return { search, barcode, library: await typeInto('library') };
}

/**
 * Holds the promise, not its result: the first measurement starts the session, later ones await
 * the same one, and a failure reaches them too.
 */
let figures: Promise<Figures> | undefined;
const figure = (take: (figures: Figures) => number) => async () => take(await (figures ??= searchShop()));

measure('a key typed to search 50,000 products, slowed six times', '16 ms', figure(({ search }) => search.median));
measure('the slowest of such keys', '60 ms', figure(({ search }) => search.slowest));
measure('for comparison: a key in a full-text library', '10000 ms', figure(({ library }) => library.median));
measure('for comparison: its slowest key', '10000 ms', figure(({ library }) => library.slowest));
measure('a scanned barcode found among them', '0.1 ms', figure(({ barcode }) => barcode));
