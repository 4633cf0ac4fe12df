/*
 * Shows an on-screen keyboard in an overlay and lets its keys edit one text field directly. The
 * module remembers at most one keyboard with its field, so showing it for another field hides the
 * earlier one first. Keys go through type or eraseBefore, which work out a range from the field's
 * selection; both end in replace, which changes the text and announces it as input.
 */
import { type PointerEvent, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { SystemKeyboardGate } from '../shell/keys/system-keyboard-gate';
import { Overlay } from '../shell/messages/overlay';
import styles from './virtual-keyboard.module.css';

type Field = HTMLInputElement | HTMLTextAreaElement;

const rows = ['1234567890', 'QWERTYUIOP', 'ASDFGHJKL', 'ZXCVBNM.,?'].map((row) => [...row]);

let shown: { field: Field; remove: () => void } | null = null;

/** The program's one keyboard with letters, for text fields that need more than a keypad. Whoever shows it hides it with the field. */
export const VirtualKeyboardManager = {
  show(field: Field, onDone?: () => void): void {
    // A second call for the same field changes nothing, so the onDone of the first stays in force.
    if (shown?.field === field) return;
    // Has to come before yieldTo(field): hide ends with yieldTo(null), which would otherwise undo
    // it.
    VirtualKeyboardManager.hide();
    SystemKeyboardGate.yieldTo(field);
    field.focus();
    // Bound to the close key beside the letters. The X calls hide alone, so onDone does not run
    // there.
    const done = (): void => {
      VirtualKeyboardManager.hide();
      onDone?.();
    };
    shown = { field, remove: shared(Overlay).show(<VirtualKeyboard field={field} onDone={done} />) };
  },

  hide(): void {
    shown?.remove();
    shown = null;
    SystemKeyboardGate.yieldTo(null);
  },
};

function VirtualKeyboard({ field, onDone }: { field: Field; onDone: () => void }) {
  const [isUpperCase, setUpperCase] = useState(true);
  const [isChinese, setChinese] = useState(true);
  const [place, setPlace] = useState({ right: 0, up: 0 });

  /** By whatever stands between its keys. */
  const drag = ({ currentTarget, buttons, movementX, movementY }: PointerEvent): void => {
    // A mouse that merely passes over the panel sends moves too, with no button pressed.
    if (!buttons) return;
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
    // The step is cut at the window's edge: 30px from the left, a move of -50 becomes -30.
    const x = Math.min(Math.max(movementX, -left), innerWidth - right);
    const y = Math.min(Math.max(movementY, -top), innerHeight - bottom);
    // Up grows towards the top while movementY grows downwards, hence the minus here and again in
    // the style.
    setPlace((before) => ({ right: before.right + x, up: before.up - y }));
  };
  const [digits, ...letters] = rows.map((row) =>
    row.map((key) => {
      const character = isUpperCase ? key : key.toLowerCase();
      return (
        <button type="button" key={key} onClick={() => type(field, character)}>
          {character}
        </button>
      );
    }),
  );
  return (
    // The field keeps the cursor whatever is tapped here.
    <div
      className={styles.panel}
      style={{ translate: `${place.right}px ${-place.up}px` }}
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={(event) => event.target instanceof HTMLButtonElement || event.currentTarget.setPointerCapture(event.pointerId)}
      onPointerMove={drag}
    >
      <header>⠿ {S('virtual_keyboard.drag')}</header>
      <div>
        <button type="button" className={styles.close} aria-label={S('common.close')} onClick={VirtualKeyboardManager.hide}>
          X
        </button>
        {digits}
        <button type="button" className={styles.correct} onClick={() => eraseBefore(field)}>
          {S('common.delete')}
        </button>
      </div>
      <div>
        <button type="button" className={styles.special} onClick={() => setUpperCase(!isUpperCase)}>
          {S(isUpperCase ? 'virtual_keyboard.upper' : 'virtual_keyboard.lower')}
        </button>
        {letters[0]}
        <button type="button" className={styles.special} onClick={() => type(field, ' ')}>
          {S('virtual_keyboard.space')}
        </button>
      </div>
      <div>
        <button type="button" className={styles.special} data-on={isChinese} onClick={() => setChinese(!isChinese)}>
          {isChinese ? '中文' : 'EN'}
        </button>
        {letters[1]}
        <button type="button" className={styles.done} onClick={onDone}>
          {S('common.close')}
        </button>
      </div>
      <div>
        <button type="button" className={styles.special} disabled>
          Sym
        </button>
        {letters[2]}
      </div>
    </div>
  );
}

/**
 * Marked text gives way to the character; with nothing marked both ends are equal, and it is
 * inserted at the cursor.
 */
function type(field: Field, character: string): void {
  replace(field, field.selectionStart ?? field.value.length, field.selectionEnd ?? field.value.length, character);
}

/** What is marked, or the character before the cursor. */
function eraseBefore(field: Field): void {
  const end = field.selectionEnd ?? field.value.length;
  const start = field.selectionStart ?? end;
  // A cursor at 3 removes the range 2 to 3. At 0 the start stays 0, so the range is empty and the
  // text remains as it was.
  replace(field, start === end ? Math.max(start - 1, 0) : start, end, '');
}

function replace(field: Field, start: number, end: number, text: string): void {
  // First: whoever comes back to a search finds all of it marked.
  field.focus();
  // 'end' leaves the cursor behind the new text, so the next key goes on from there.
  field.setRangeText(text, start, end, 'end');
  // setRangeText fires no event of its own. React listens further up the tree, so this one has to
  // bubble for onChange to run.
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}
