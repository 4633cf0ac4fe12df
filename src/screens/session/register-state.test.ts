/*
 * Drives RegisterState without its screen against a demo server, and judges it by the messages
 * shown, the requests received and the merchant numbers handed to the callback. Each test opens
 * its own server, till and form.
 */
import { expect, test, vi } from 'vitest';
import { demoMerchant, startDemoServer } from '../../../demo/server';
import { startTill } from '../../../test/till';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { RegisterState } from './register-state';

/**
 * Sits on the limits that still pass: a name of two characters and a password of twenty.
 */
const shop = { phone: '13911112222', merchantName: '小店', contactPerson: '李', password: 'a'.repeat(20), confirmPassword: 'a'.repeat(20) };

async function openForm() {
  const { url, control } = await startDemoServer();
  await startTill({ server: url });
  const opened: string[] = [];
  const state = new RegisterState((merchantId) => opened.push(merchantId));
  state.form.set(shop);
  const show = vi.spyOn(MessageBar, 'show');
  /** What the user is told. */
  const submit = async (): Promise<string | undefined> => {
    // Forgets earlier messages, so that a submit that shows nothing yields undefined and not the
    // previous text.
    show.mockClear();
    await state.submit();
    return show.mock.lastCall?.[0];
  };
  return { control, state, submit, opened };
}

test('a shop is opened only with sound data and the terms agreed to, once', async () => {
  const { control, state, submit, opened } = await openForm();
  expect(await submit()).toBe('register.agree_required');
  state.hasAgreed = true;
  // Each value breaks one rule: ten digits, one character, nothing, twenty-one characters and a
  // differing repetition.
  const wrong = { phone: '1391111222', merchantName: '店', contactPerson: '', password: 'a'.repeat(21), confirmPassword: 'b' };
  state.form.set(wrong);
  await submit();
  const complaints = ['phone_invalid', 'merchant_name_min', 'contact_required', 'password_min', 'password_mismatch'].map((name) => `register.${name}`);
  expect((Object.keys(wrong) as (keyof typeof wrong)[]).map((field) => state.form.complaint(field))).toEqual(complaints);
  // Neither the missing consent nor the bad fields may reach the server.
  expect(control.requests).toEqual([]);

  state.form.set(shop);
  // The first call sets isLoading before it waits, so the second returns at once and one account
  // is opened.
  await Promise.all([submit(), submit()]);
  expect(opened).toEqual(['100002']);
  expect(control.requests.map(({ body }) => body)).toMatchObject([{ action: 'register', merchant_name: '小店', contact_person: '李', industry_id: '1' }]);
});

test('a sign-up that fails says why, and keeps what was typed', async () => {
  const { control, state, submit, opened } = await openForm();
  state.hasAgreed = true;
  state.form.set({ phone: demoMerchant.phone });
  expect(await submit()).toBe('该手机号已注册');
  const cases = [
    [{ status: 400, body: { message: '名称不可用' } }, '名称不可用'],
    [{ status: 500, body: {} }, 'register.failed'],
    [{ status: 200, body: { success: false } }, 'register.failed'],
    ['html', 'register.failed'],
  ] as const;
  for (const [fault, message] of cases) {
    control.fail(fault, { times: 1 });
    // The fault stands on both sides so that a failing case names itself.
    expect([fault, await submit()]).toEqual([fault, message]);
  }
  await control.goOffline();
  expect(await submit()).toBe('register.no_server');
  expect([opened, state.form.values.merchantName]).toEqual([[], '小店']);
});
