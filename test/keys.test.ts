import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';

browserTest('the Enter that ends a scanned code presses no button that was tapped before it', async () => {
  const { page } = await openTill();
  await logIn(page);
  const labels = page.getByRole('button', { name: '预包装' });
  await labels.click();
  await scanCode(page, '6901234567892');
  expect(await labels.getAttribute('aria-pressed')).toBe('true');
});
