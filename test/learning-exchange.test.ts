/*
 * Teaches a till one product, keeps the answers it gives to other tills as a host, wipes its
 * memory and lets it learn from those answers as a client. One till thus plays both parts, one
 * after the other, and the order matters: the answers must be fetched before the wipe. In the end
 * the same goods are laid down again and must be recognised.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

browserTest('what a till was taught is known again to a till that has learned nothing', async () => {
  const { page, demo, machine } = await openTill({ hasPan: true });
  const { lanServer, http } = machine;
  const open = lanServer.open.bind(lanServer);
  let port = 0;
  // Port 0 lets the system choose a free one, whatever port the till asked for. It is kept for the
  // requests below, so this must be in place before the host mode is switched on.
  lanServer.open = async () => (port = await open(0));
  await logIn(page);
  const counter = await page.context().newPage();
  await counter.goto(`${demo.url}/counter`);
  await page.bringToFront();
  // Clicked from within its page, since the counter stays in the background while the till is in
  // front.
  const lay = (name: string) => counter.locator('#goods button', { hasText: name }).evaluate((button: HTMLElement) => button.click());
  const goTo = (name: string) => page.locator('header nav button', { hasText: name }).click();
  const results = page.getByRole('region', { name: '秤上的商品' });

  await lay('苹果');
  for (const letter of 'HFSPG') await results.getByRole('button', { name: letter, exact: true }).click();
  await results.locator('button', { hasText: '红富士苹果' }).first().click();
  await results.waitFor({ state: 'detached' });
  await lay('拿走');

  await goTo('设置');
  await page.getByRole('button', { name: 'AI识别' }).click();
  await page.getByRole('radio', { name: '主机（提供数据）' }).click();
  await page.getByText('主机运行中').waitFor();
  const headers = { 'x-merchant': '100001' };
  const fetchAnswer = async (path: string) => new Uint8Array(await (await fetch(`http://127.0.0.1:${port}/ai-sync/${path}`, { headers })).arrayBuffer());
  // It learns in the background.
  await expect.poll(async () => JSON.parse(new TextDecoder().decode(await fetchAnswer('info'))) as unknown).toMatchObject({ products: 1 });
  const answers = { info: await fetchAnswer('info'), changes: await fetchAnswer('changes?since=0') };
  await page.getByRole('button', { name: '清空学习' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '清空学习' }).click();
  await page.getByText('已清空所有学习数据').waitFor();

  // Another till that was taught the same answers from now on.
  const request = http.request.bind(http);
  http.request = async (asked) => {
    // Requests to any other address match nothing, leave `path` undefined and go out as usual. For
    // the made-up host, `info` or `changes` picks the recorded answer; the query behind it is
    // ignored.
    const [, path] = /^http:\/\/10\.0\.0\.9:19811\/ai-sync\/(\w+)/.exec(asked.url) ?? [];
    if (!path) return request(asked);
    const body = answers[path as keyof typeof answers];
    // A caller that asked for a file finds the answer there by the time the request is done.
    if (asked.saveTo) await machine.files.writeBytes(asked.saveTo, body);
    return { status: 200, headers: {}, body };
  };
  await page.getByRole('radio', { name: '副机（接收数据）' }).click();
  await page.getByRole('textbox', { name: '主机IP' }).fill('10.0.0.9');
  await page.getByRole('button', { name: '立即同步' }).click();
  await page.getByText('同步完成：更新 1 个商品（共 1 个）').first().waitFor();
  await goTo('收银');
  await lay('苹果');
  await results.locator('b').first().waitFor();
  expect(await results.locator('b').allTextContents()).toEqual(['红富士苹果']);
});
