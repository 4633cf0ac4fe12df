/*
 * Drives the shared navigator without rendering anything and checks the promises of its dialogs,
 * the stack of layers and the order in which an observer hears of changes. Both tests count on an
 * empty stack at the start, so the registry is cleared before them. One component that draws
 * nothing serves for all dialogs; names and properties tell them apart.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { clearShared } from '../../../utils/registry';
import { ask, type DialogProps, navigator } from './navigator';

const Dialog: ComponentType<DialogProps<string>> = observer(function AnyDialog() {
  return null;
});
beforeEach(clearShared);

test('each dialog answers whoever opened it, in whatever order they close', async () => {
  const moves: string[] = [];
  navigator().observe({ didPush: ({ name }) => moves.push(`+${name}`), didPop: ({ name }, front) => moves.push(`-${name} ${front?.name}`) });
  void navigator().push('/pos');
  const below = navigator().openDialog(Dialog, {}, { name: 'below' });
  const above = ask(Dialog, {});
  below.close('first');
  navigator().pop('second');
  // Only /pos is left by now, and `pop` needs more than one layer, so this changes nothing.
  navigator().pop();
  expect(await Promise.all([below.result, above])).toEqual(['first', 'second']);
  expect(navigator().layers.map(({ name }) => name)).toEqual(['/pos']);
  expect(moves).toEqual(['+/pos', '+below', '+AnyDialog', '-below AnyDialog', '-AnyDialog /pos']);

  const open = ask(Dialog, {});
  navigator().replaceAll('/login', { isLockScreen: true });
  expect(await open).toBeUndefined();
  // What comes only now was asked for before.
  expect(await Promise.all([ask(Dialog, {}), navigator().push('/members')])).toEqual([undefined, undefined]);
  expect(navigator().layers).toMatchObject([{ name: '/login', args: { isLockScreen: true } }]);
  // The login got id 5 while the last press still counted as 0, which refused both requests; now
  // both are 5 and a dialog may open.
  navigator().notePress();
  void ask(Dialog, {}, { name: 'of the login' });
  expect(navigator().top?.name).toBe('of the login');
});

test('a double tap opens what it asks for once', async () => {
  void navigator().push('/pos');
  const open = ask<{ id: number }, string>(Dialog, { id: 1 });
  expect(await ask(Dialog, { id: 1 })).toBeUndefined();
  void ask(Dialog, { id: 2 });
  // Unlike `pop`, `close` also takes the last page. Each call puts a new array in place, so the
  // loop still walks the old one.
  navigator().layers.forEach(({ close }) => close('answer'));
  expect([await open, navigator().layers.length]).toEqual(['answer', 0]);
});
