/*
 * Drives the router with made-up key events and checks what the layer in front hears, what Enter,
 * Escape and a scan do there, and what is left to the browser. The events carry their own clock,
 * `now`, which `press` moves on before each key, so the gaps tell a hand from a scanner.
 * `openDialog` puts a layer with a typed number in front and records what it confirms, while
 * `refusals` counts the refused codes. Both counters and the shared objects are set back before
 * each test.
 */
import type { ComponentType } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { SoundService } from '../../../services/voice/sound-service';
import { clearShared, registerShared, shared } from '../../../utils/registry';
import { ask, type DialogProps, navigator } from '../layers/navigator';
import { KeyboardRouter, type KeyHandler } from './keyboard';
import type { LayerRules } from './layer-rules';

const Dialog: ComponentType<DialogProps<string>> = () => null;
const router = (): KeyboardRouter => shared(KeyboardRouter);
/**
 * Without `matches` the router takes the button for one that is not chosen yet, and leaves it its
 * Enter.
 */
const button = { target: { tagName: 'BUTTON' } };

let now: number;
let refusals: number;
beforeEach(() => {
  clearShared();
  now = 10_000;
  refusals = 0;
  registerShared(SoundService, { playProductNotFound: () => Promise.resolve(void (refusals += 1)) } as SoundService);
  void navigator().push('/pos');
});

/** Answers which of the keys were left to the browser. */
function press(keys: readonly string[], event: object = {}, gap = 400): string[] {
  return keys.filter((key) => {
    let isLeft = true;
    // The gap comes before the first key too: `press(['Enter'], {}, 250)` lands 250 ms after
    // whatever was pressed last.
    now += gap;
    router().route({ key, target: null, timeStamp: now, stopPropagation: () => undefined, preventDefault: () => (isLeft = false), ...event } as unknown as KeyboardEvent);
    return isLeft;
  });
}
/**
 * 5 ms is below handGap, 45, so the closing Enter belongs to the code even when that is short.
 */
const scan = (code: string, event: object = {}): string[] => press([...code, 'Enter'], event, 5);

/** A dialog with a number that is typed, and what it has done. */
function openDialog(rules: LayerRules & { handle?: KeyHandler } = {}) {
  const dialog = { typed: '8', done: [] as string[] };
  void ask(Dialog, {}, { name: `dialog ${now}` });
  // Shown a second ago.
  router().changeFront(now - 1000);
  // An appended digit never leaves an empty string, so the comparison just turns the append into
  // true. Other keys, such as the point, answer false.
  const type: KeyHandler = ({ key }) => /^\d$/.test(key) && (dialog.typed += key) !== '';
  const remember = () => {
    const { typed } = dialog;
    return () => void (dialog.typed = typed);
  };
  // The rules are spread last, so a test can replace the handler.
  router().register(navigator().top!.id, () => ({ handle: type, remember, onConfirm: () => dialog.done.push(dialog.typed), ...rules }));
  return dialog;
}

test('a key reaches the layer in front only, and Escape closes what may be dismissed', async () => {
  const heard: string[] = [];
  // `push` answers the new length, so each key is recorded and all but Escape count as taken;
  // Escape goes on to the router's own closing.
  const listen = (who: string) => router().register(navigator().top!.id, () => ({ handle: ({ key }) => heard.push(`${who} ${key}`) > 0 && key !== 'Escape' }));
  listen('till');
  press(['6']);
  const dialog = ask(Dialog, {});
  listen('dialog');
  press(['9']);
  press(['1'], { isComposing: true });
  press(['Escape'], { target: { ariaExpanded: 'true' } });
  press(['Escape'], { repeat: true });
  // Neither Escape closed anything: an open list keeps its own, and a held one is swallowed before
  // any listener is asked.
  expect(navigator().layers).toHaveLength(2);
  press(['Escape']);
  expect(await dialog).toBeUndefined();
  press(['2']);
  navigator().openDialog(Dialog, {}, { dismissible: false });
  press(['Escape']);
  expect(navigator().layers).toHaveLength(2);
  expect(heard).toEqual(['till 6', 'dialog 9', 'dialog Escape', 'till 2']);
});

test('Enter confirms what somebody has typed and read, and nothing else', () => {
  const dialog = openDialog();
  press(['5', 'Enter']);
  expect(dialog.done).toEqual(['85']);
  press(['Enter'], { repeat: true });
  expect(press(['Tab', 'Enter'], button)).toEqual(['Tab', 'Enter']);
  press(['Enter'], { target: { tagName: 'INPUT', type: 'checkbox' } });
  // There it begins another line.
  expect(press(['Enter'], { target: { tagName: 'TEXTAREA' } })).toEqual(['Enter']);
  expect(dialog.done).toHaveLength(1);
  // Of several choices, the one that was tapped has nothing left to press.
  press(['Enter'], { target: { tagName: 'BUTTON', matches: () => true } });
  expect(dialog.done).toHaveLength(2);

  const dangerous = openDialog({ danger: true });
  press(['1', 'Enter']);
  const costly = openDialog({ enterAfter: 500 });
  router().changeFront(now);
  // The Enter comes 400 ms after the dialog, too early for 500; the next one comes at 600 and
  // counts.
  press(['1', 'Enter'], {}, 200);
  expect([dangerous.done, costly.done]).toEqual([[], []]);
  press(['Enter'], {}, 200);
  expect(costly.done).toEqual(['81']);
});

test('the second Enter of a double press does nothing in what the first one has brought to the front', () => {
  press(['Enter']);
  const dialog = openDialog();
  router().changeFront(now);
  // The same key again at an age of 250 ms, below firstMoment; the one after it comes at 500.
  press(['Enter'], {}, 250);
  expect(dialog.done).toEqual([]);
  press(['Enter'], {}, 250);
  expect(dialog.done).toEqual(['8']);
});

test('the Enter of digits that nothing took is refused aloud, and the next one counts', () => {
  const dialog = openDialog({ handle: () => false });
  press([...'12.5', 'Enter']);
  expect([dialog.done, refusals]).toEqual([[], 1]);
  press(['+', 'Enter']);
  expect([dialog.done.length, refusals]).toEqual([1, 1]);
  press(['5']);
  // A change of front forgets the lost 5, so this Enter confirms instead of being refused.
  router().changeFront(now);
  press(['Enter']);
  expect([dialog.done.length, refusals]).toEqual([2, 1]);
  // An amount that was typed where a way to pay has just been chosen.
  press([...'30', 'Enter'], { target: { tagName: 'INPUT', type: 'text', readOnly: true, dataset: {} } });
  expect([dialog.done.length, refusals]).toEqual([2, 2]);
});

test('in a figure, a code that follows the last digit of a hand at once is a code of its own', () => {
  const codes: string[] = [];
  openDialog({ scans: (code) => codes.push(code) });
  const figure = { target: { tagName: 'INPUT', type: 'text', dataset: {}, closest: () => ({}) } };
  press([...'126'], figure, 110);
  // In a figure, a key 110 ms after another slow one begins anew. So the 6 above opens the code,
  // and the 12 before it stays out.
  scan('901234567892', figure);
  // The scanner stalls after its second digit.
  press(['6'], figure);
  press(['9'], figure, 5);
  // The 9 came after 5 ms, unlike a hand's key, so these 200 ms, below handPause, do not cut the
  // code.
  press(['0'], figure, 200);
  scan('1234567892', figure);
  expect(codes).toEqual(['6901234567892', '6901234567892']);
});

test('a code that nobody wants is refused aloud; what it has typed is gone, and its Enter presses nothing', () => {
  const dialog = openDialog();
  // The end of a scan is decided before the button's own Enter is considered, so not even that key
  // is left to the browser.
  expect(scan('6901234567892', button)).toEqual([]);
  expect([dialog, refusals]).toEqual([{ typed: '8', done: [] }, 1]);
  // Some scanners end a code twice.
  press(['Enter'], {}, 5);
  expect([dialog.done, refusals]).toEqual([[], 1]);
});

// The last two columns are the gap between keys and the rest before Enter. Eight digits at 70 ms
// give seven quick keys; with the Enter that makes eight, so a rest of 290 or even 900 still
// belongs to the code. 128.50 at 50 ms is quick as well, but has only six keys with its Enter, and
// 50 is not below handGap: a hand.
test.each([
  ['a scanner that rests before its Enter', false, '6901234567892', 10, 250],
  ['one that is slow over the air, too', false, '69012345', 70, 290],
  ['one that has lost its line for a moment', false, '69012345', 10, 900],
  ['a short code', false, '10010', 10, 10],
  ['a very quick hand', true, '128.50', 50, 50],
  ['a steady hand, with a long number', true, '13812345678', 110, 110],
  ['a quick hand that looks up first', true, '128.50', 75, 600],
])('%s confirms a dialog: %s', (_who, confirms, keys, gap, rest) => {
  const dialog = openDialog();
  press([...keys], {}, gap);
  press(['Enter'], {}, rest);
  expect(dialog.done).toHaveLength(confirms ? 1 : 0);
  // What a hand types next is its own.
  press(['5', 'Enter'], {}, 200);
  expect(dialog.done).toHaveLength(confirms ? 2 : 1);
});

test.each([1, 4, 8, 12])('a scanner that stalls after %d of 13 digits confirms nothing', (at) => {
  const dialog = openDialog();
  const code = '6901234567892';
  press([...code].slice(0, at), {}, 10);
  // With the 5 ms of `scan` the stall is 505. After 1 or 4 digits that is a pause, and the rest is
  // a scan by itself; after 8 or 12 the code goes on, as up to 1000 are allowed.
  now += 500;
  scan(code.slice(at));
  expect([dialog.done, refusals]).toEqual([[], 1]);
});

test('a code reaches whoever reads codes whole, also when that opens in the middle of it', () => {
  press([...'690123'], {}, 5);
  // The scanner stutters.
  now += 150;
  const codes: string[] = [];
  const dialog = openDialog({ scans: (code) => codes.push(code) });
  // The 4 comes after 155 ms, below handPause, so the digits typed before the dialog opened still
  // count.
  scan('4567892');
  expect([codes, dialog, refusals]).toEqual([['6901234567892'], { typed: '8', done: [] }, 0]);
});

test('a till gets codes that began there; the end of another one is refused aloud, and stays nowhere', () => {
  const till = { typed: '2', codes: [] as string[] };
  const take: KeyHandler = ({ key }) => {
    if (key !== 'Enter') return (till.typed += key) !== '';
    till.codes.push(till.typed);
    till.typed = '';
    return true;
  };
  const remember = () => {
    const { typed } = till;
    return () => void (till.typed = typed);
  };
  router().register(navigator().top!.id, () => ({ handle: take, takesEnter: true, remember }));
  const dialog = openDialog();
  press([...'69012345678'], {}, 5);
  navigator().pop();
  // The code began in the dialog, so the till must not take its end: both get back what they held,
  // the 8 and the 2.
  scan('92');
  expect([till, dialog, refusals]).toEqual([{ typed: '2', codes: [] }, { typed: '8', done: [] }, 1]);
  press(['0', 'Enter']);
  // Begun and ended in the till, the code is not cut off there; its Enter goes to the till's own
  // handler.
  scan('6901234567892');
  expect([till.codes, refusals]).toEqual([['20', '6901234567892'], 1]);
});

test('the late Enter of a code that was taken without it does nothing, wherever it arrives; the same code counts anew', () => {
  router().register(navigator().top!.id, () => ({ takesEnter: true, handle: ({ key }) => key !== 'Enter' }));
  const codes: string[] = [];
  openDialog({ scans: (code) => codes.push(code) });
  const code = '134567890123456789';
  const takeEarly = (): void => {
    press([...code], {}, 5);
    router().noteTaken();
  };
  takeEarly();
  // 900 ms are within longestStall for a code of 18 digits, so this is still the Enter of the
  // taken code.
  press(['Enter'], {}, 900);
  expect(codes).toEqual([]);
  scan(code);
  // What was taken too early goes on.
  takeEarly();
  scan('12');
  expect(codes).toEqual([code, `${code}12`]);
  takeEarly();
  navigator().pop();
  press(['Enter'], {}, 900);
  openDialog();
  takeEarly();
  navigator().pop();
  // The next customer's goods.
  press(['6'], {}, 500);
  // The 6 came after 500 ms, which the pace still counts to the taken code; even so, nothing may
  // be refused here.
  scan('901234567892');
  expect([codes.length, refusals]).toEqual([2, 0]);
});
