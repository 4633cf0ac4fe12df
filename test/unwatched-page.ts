import type { Browser } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { startBrowser } from './browser';

/**
 * A page in a browser that is new to the till, without a debugger. The one of `openContext` has that of the test tool,
 * under which every error object costs many times as much: React makes so many while it draws a page for the first time
 * that a start seems half a second longer than it is. This page is steered by a session that switches on no part of the
 * debugger; the brake on the processor works all the same, and the page tells the times itself.
 */
export class UnwatchedPage {
  private readonly answers = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>();
  private lastId = 0;

  private constructor(
    private readonly sendText: (message: string) => Promise<unknown>,
    readonly close: () => Promise<unknown>,
  ) {}

  static async open(browser: Browser): Promise<UnwatchedPage> {
    const session = await browser.newBrowserCDPSession();
    const { browserContextId } = await session.send('Target.createBrowserContext');
    const { targetId } = await session.send('Target.createTarget', { url: 'about:blank', browserContextId, width: 1280, height: 800 });
    const { sessionId } = await session.send('Target.attachToTarget', { targetId });
    const page = new UnwatchedPage(
      (message) => session.send('Target.sendMessageToTarget', { sessionId, message }),
      () => session.send('Target.disposeBrowserContext', { browserContextId }),
    );
    session.on('Target.receivedMessageFromTarget', ({ message }) => page.take(message));
    return page;
  }

  /** As a cheap terminal's is. */
  async slowDown(): Promise<void> {
    await this.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  }

  async goTo(url: string): Promise<void> {
    await this.send('Page.navigate', { url });
  }

  async press(key: string): Promise<void> {
    await this.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key });
    await this.send('Input.dispatchKeyEvent', { type: 'keyUp', key });
  }

  /** Milliseconds since the page was asked for until `condition` held, and was drawn. */
  async whenTrue(condition: string): Promise<number> {
    const expression = `new Promise((resolve) => {
      const look = () => requestAnimationFrame(() => setTimeout(() => ((${condition}) ? resolve(performance.now()) : look())));
      look();
    })`;
    const { result } = (await this.send('Runtime.evaluate', { expression, awaitPromise: true })) as { result: { value: number } };
    return result.value;
  }

  private send(method: string, params: object): Promise<unknown> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.answers.set(id, { resolve, reject });
      this.sendText(JSON.stringify({ id, method, params })).catch(reject);
    });
  }

  private take(text: string): void {
    const { id, result, error } = JSON.parse(text) as { id?: number; result?: unknown; error?: { message: string } };
    const answer = this.answers.get(id ?? 0);
    if (error) answer?.reject(new Error(error.message));
    else answer?.resolve(result);
  }
}

/** For one measurement: the till as somebody sees it who opens it for the first time, the processor slowed six times. */
export async function openSlowly(address: string): Promise<UnwatchedPage> {
  const page = await UnwatchedPage.open(await startBrowser());
  onTestFinished(async () => void (await page.close()));
  await page.slowDown();
  await page.goTo(address);
  return page;
}
