/*
 * Drives the goods page of a large shop through one fixed session: open, search, turn, scroll,
 * tick a thousand rows, change their category. Steps run as text inside the page, where short
 * helpers find rows and buttons, and each step reports its own duration. The session runs once and
 * its figures are shared by the five measurements at the end. The order matters, since each step
 * starts from the state that the previous one left.
 */
import { measure } from '../measure';
import { openLargeShop } from './large-shop';

interface Figures {
  opened: number;
  typed: number;
  turned: number;
  written: number;
  longestFrame: number;
}

/** As text: see `large-shop.ts`. */
const helpers = `
  window.goods = () => document.querySelector('[data-page=商品]');
  window.rows = () => [...(goods()?.querySelectorAll('[role=row]') ?? [])].slice(1);
  window.button = (name, place = document) => [...place.querySelectorAll('button')].find(({ textContent }) => textContent === name);
  window.search = (text) => {
    const field = goods().querySelector('input');
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
`;

async function keepGoods(): Promise<Figures> {
  const { page } = await openLargeShop();
  await page.evaluate(helpers);
  const time = async (work: string): Promise<number> => {
    const taken = Number(await page.evaluate(`(async () => { ${work} })()`));
    // The pause comes after the duration was taken, so work that trails behind one step is neither
    // counted in it nor runs into the next.
    await page.waitForTimeout(500);
    return taken;
  };
  await page.waitForTimeout(2000);
  const opened = await time(`button('商品').click(); return until(() => rows().length > 3);`);
  const typed: number[] = [];
  for (const text of ['1', '12', '123', '1234', '牛', '牛奶']) {
    // A key counts as answered when the total in the footer differs from the one before it. The
    // last text may find just as many goods as the one before, so its condition holds from the
    // start instead of waiting for a change that need not come.
    typed.push(await time(`const total = () => goods().querySelector('footer span').textContent; const before = total(); search('${text}'); return until(() => total() !== before || '${text}' === '牛奶');`));
  }
  await time(`search(''); return until(() => rows().length > 3);`);
  await page.evaluate('window.stop = watchFrames()');
  const turned = await time(`const before = rows()[0].textContent; button('下一页').click(); return until(() => rows()[0].textContent !== before);`);
  // Twenty steps of 30 pixels, one a frame, scroll the table by up to 600 pixels while the frames
  // are still watched.
  await time(`const table = goods().querySelector('[role=table]'); for (let step = 0; step < 20; step++) { table.scrollTop += 30; await frame(); } return 0;`);
  const longestFrame = Number(await page.evaluate('stop()'));

  // A thousand ticks, ten pages of a hundred.
  await page.locator('[data-page=商品] footer input').first().click();
  await page.getByRole('option', { name: '100 条/页' }).click();
  for (let number = 0; number < 10; number++) {
    await time(`goods().querySelector('[role=columnheader] [role=checkbox]').click(); return until(() => true);`);
    // Waiting until the first row has changed keeps the next round from ticking the same page
    // again, which would untick it.
    await time(`const before = rows()[0].textContent; button('下一页').click(); return until(() => rows()[0].textContent !== before);`);
  }
  await page.getByRole('button', { name: '批量修改' }).click();
  await page.getByRole('dialog').getByRole('checkbox', { name: '修改分类' }).click();
  await page.getByRole('dialog').locator('input').first().click();
  await page.getByRole('option').nth(3).click();
  await page.waitForTimeout(1000);
  const written = await time(`button('确认', dialog()).click(); return until(() => /1000/.test(document.body.textContent) && !dialog());`);
  return { opened, typed: Math.max(...typed), turned, written, longestFrame };
}

let figures: Promise<Figures> | undefined;
/**
 * The promise is kept, not its result, so the first measurement starts the session and the others
 * await the same one; if it fails, all five fail.
 */
const figure = (take: (figures: Figures) => number) => async () => take(await (figures ??= keepGoods()));

measure('the goods page opened among 50,000 products, the processor slowed six times', '300 ms', figure(({ opened }) => opened));
measure('a key in its search', '50 ms', figure(({ typed }) => typed));
measure('a page turned', '100 ms', figure(({ turned }) => turned));
measure('the longest frame while it is turned and scrolled', '50 ms', figure(({ longestFrame }) => longestFrame));
measure('another category for a thousand ticked products', '1000 ms', figure(({ written }) => written));
