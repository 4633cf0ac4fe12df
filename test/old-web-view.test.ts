/*
 * Runs the till in a browser from which newer built-ins have been removed, and so shows whether it
 * still works without them. The removal goes in as an init script, which comes before the page's
 * own scripts on each load. Errors that the page throws are gathered all the while, and there must
 * be none at the end.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

/** Takes away what came after Chrome 100: the page is built for web views as old as that. */
function ageBrowser(): void {
  // Playwright sends this function to the page as source text, so the list has to stand inside it:
  // names from the surrounding module don't exist there.
  const newer: [holder: object | undefined, ...names: string[]][] = [
    [Array.prototype, 'toReversed', 'toSorted', 'toSpliced', 'with'],
    [Array, 'fromAsync'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [Map.prototype, 'getOrInsert', 'getOrInsertComputed'],
    [Set.prototype, 'union', 'intersection', 'difference', 'symmetricDifference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
    [Promise, 'withResolvers', 'try'],
    [Object.getPrototypeOf(Object.getPrototypeOf([].values())), 'map', 'filter', 'take', 'drop', 'flatMap', 'reduce', 'toArray', 'forEach', 'some', 'every', 'find'],
    [String.prototype, 'isWellFormed', 'toWellFormed'],
    [Uint8Array, 'fromBase64', 'fromHex'],
    [Uint8Array.prototype, 'toBase64', 'toHex'],
    [AbortSignal, 'any', 'timeout'],
    [URL, 'canParse', 'parse'],
    [Element.prototype, 'checkVisibility', 'moveBefore'],
    [HTMLElement.prototype, 'showPopover', 'hidePopover', 'togglePopover'],
    [Blob.prototype, 'bytes'],
    [Response.prototype, 'bytes'],
    [ReadableStream.prototype, 'values'],
    [Document.prototype, 'startViewTransition'],
  ];
  // Deleting a name that the browser lacks does nothing, so the list may name more than the
  // browser in use has.
  for (const [holder, ...names] of newer) for (const name of names) Reflect.deleteProperty(holder ?? {}, name);
}

browserTest('the till works in an old web view, its hardware keys included', async () => {
  const errors: string[] = [];
  const { page } = await openTill({
    prepare: async (page) => {
      page.on('pageerror', ({ message }) => errors.push(message));
      await page.addInitScript(ageBrowser);
    },
  });
  await logIn(page);
  for (const [index, button] of (await page.locator('header nav button').all()).entries()) {
    await button.click();
    // Drawn, or a note that it can't be.
    await page.locator('[data-page]').nth(index).getByRole('button').first().waitFor();
  }
  expect(await page.getByText('界面加载失败').count()).toBe(0);
  await page.keyboard.press('Escape');
  // The keys are held to the list below: handling them must not throw.
  await page.keyboard.press('F2');
  expect(errors).toEqual([]);
});
