import { openKeyboardTill, piecesOf } from '../keyboard-cashier';
import { measure } from '../measure';

/** Milliseconds from a key to the frame that shows what it did, in the median, with thirty lines in the cart. */
async function shownAfter(key: string, presses: number): Promise<number> {
  const till = await openKeyboardTill();
  const { page, press, scan, sees } = till;
  for (const { barcode } of piecesOf(till).slice(0, 30)) await scan(barcode);
  await sees('30');
  const inspector = await page.context().newCDPSession(page);
  await inspector.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  // As text: the compiler of these files would call helpers that the page does not have.
  await page.evaluate(`{
    let pressedAt = 0;
    window.times = [];
    window.addEventListener('keydown', ({ timeStamp }) => (pressedAt = timeStamp), { capture: true });
    new MutationObserver(() => {
      // What a key does at once has happened before the listener above hears of the key.
      setTimeout(() => requestAnimationFrame(() => {
        if (pressedAt) window.times.push(performance.now() - pressedAt);
        pressedAt = 0;
      }));
    }).observe(document.querySelector('ol'), { subtree: true, childList: true, characterData: true, attributes: true });
  }`);
  for (let count = 0; count < presses; count++) {
    await press(key);
    await page.waitForTimeout(300);
  }
  const times = (await page.evaluate('window.times')) as number[];
  return times.sort((one, other) => one - other)[Math.floor(times.length / 2)]!;
}

measure('keyboard till, 30 lines: from a key to its effect on screen, the processor slowed six times', '50 ms', () => shownAfter('NumpadAdd', 15));

measure('the same for a letter, which could begin a scan', '130 ms', () => shownAfter('i', 15));
