import { shared } from '../../../utils/registry';
import { KeyPace } from './key-pace';
import { isTextField, writeField } from './text-field';

/** An input method writes `３．９` or `3。9`. */
export const toPlain = (text: string): string => text.replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0)).replaceAll('。', '.');

const isWithin = (target: EventTarget | null, places: string): target is HTMLInputElement => target instanceof HTMLInputElement && isTextField(target) && target.closest(places) !== null;
const isFigure = (target: EventTarget | null) => isWithin(target, '[data-figure]');
const givesWay = (target: EventTarget | null) => isWithin(target, '[data-figure], [data-codes]');

const hasMarkedPart = ({ value, selectionStart, selectionEnd }: HTMLInputElement): boolean => selectionStart !== selectionEnd && selectionEnd! - selectionStart! < value.length;

/** What was done last in the field with the cursor, unless something was pressed elsewhere since. */
let latest: 'clicked' | 'typed' | null = null;
/** Where the mouse, or a finger, is down. */
let pressed: EventTarget | null = null;
/** Had the cursor when another window came to the front. */
let left: EventTarget | null = null;

/**
 * A figure or a code is seldom mended, but written anew: whoever comes to it finds it marked, and the next key takes its place.
 * Only the second click in a row sets the cursor. That holds for fields of one line that bear `data-figure` or `data-codes`, or
 * stand in something that does. Searches are among the latter, and hold words: there, a click sets it in the midst of typing, too.
 */
export const MarkedFields = {
  /** Watches every field of the document from now on; after the keyboard router, which knows a scanned code by its Enter. */
  install(): void {
    document.addEventListener('focusout', ({ target }) => void (left = target === document.activeElement ? target : null));
    document.addEventListener('focusin', ({ target }) => {
      latest = null;
      // A mouse that is still down may mark a part.
      if (givesWay(target) && target !== pressed && target !== left) target.select();
    });
    window.addEventListener('mousedown', ({ target }) => {
      pressed = target;
      if (target !== document.activeElement) latest = null;
      // Or the browser would drag what is marked, in place of marking a part of it.
      if (givesWay(target) && target.selectionEnd !== null) target.setSelectionRange(target.selectionEnd, target.selectionEnd);
    }, true);
    window.addEventListener('mouseup', (event) => {
      pressed = null;
      const { target, button } = event;
      if (button !== 0 || !givesWay(target) || target !== document.activeElement) return;
      const isMended = latest === 'clicked' || (!isFigure(target) && (latest === 'typed' || hasMarkedPart(target)));
      latest = 'clicked';
      if (isMended) return;
      target.select();
      // The browser would set the cursor now.
      event.preventDefault();
    }, true);
    window.addEventListener('keydown', ({ key, target, isComposing }) => {
      if (key !== 'Enter' || isComposing || !givesWay(target)) return;
      latest = null;
      // After a scan that was refused a hand goes on with what it has typed.
      if (!shared(KeyPace).isScanning) markField();
    }, true);
    document.addEventListener('input', writePlainly, true);
    document.addEventListener('compositionend', writePlainly, true);
  },
};

/** What stands in the field with the cursor was confirmed: it gives way to the next key, if it is a figure or a code. */
export function markField(): void {
  const { activeElement } = document;
  if (!givesWay(activeElement)) return;
  latest = null;
  activeElement.select();
}

/** Before React sees it: fields that take digits only would drop the full stop of an input method. Nothing changes while one composes. */
function writePlainly(event: Event): void {
  const { target } = event;
  latest = 'typed';
  if (!isFigure(target) || (event as InputEvent).isComposing) return;
  const plain = toPlain(target.value);
  if (plain !== target.value) writeField(target, plain, target.selectionStart);
}
