import { isTextField } from './text-field';

const allowed = new Set<Element>();
/** What a field says of its keyboard itself, as `decimal`, while none may come. */
const ownModes = new WeakMap<HTMLElement, string>();
/** Whether the last press was a tap on a field that may call it, and nobody has got the cursor yet. */
let isTapped = false;
/** What the till's own letters are typed into. */
let served: HTMLElement | null = null;

/**
 * The till has keypads of its own, and scanners type like a keyboard: the platform's soft keyboard would only
 * cover half of the screen. It stays away from every field except those that are allowed to call it. To these it comes with a
 * tap, and then follows the cursor from field to field; a cursor that comes by itself calls none.
 */
export const SystemKeyboardGate = {
  /** Allows a field, or every field inside an element. */
  allow<Target extends Element>(element: Target): Target {
    allowed.add(element);
    // One with `autoFocus` has the cursor before it gets here: what opened asks for its text, unless it is a search, or has a keypad.
    const { activeElement: focused } = document;
    if (isTextField(focused) && element.contains(focused) && !focused.closest('[data-codes], [enterkeyhint=search], [data-keypad]')) open(focused);
    return element;
  },

  revoke(element: Element): void {
    allowed.delete(element);
  },

  shouldBlockShow(focused: Element | null = document.activeElement): boolean {
    if (focused === served) return true;
    for (let element = focused; element; element = element.parentElement) if (allowed.has(element)) return false;
    return true;
  },

  /** Calls the keyboard for a field that has none, or sends it away again. It comes and goes with the cursor, so that is set anew. */
  toggle(field: HTMLInputElement): void {
    const isCalled = SystemKeyboardGate.shouldBlockShow(field);
    if (isCalled) SystemKeyboardGate.allow(field);
    else SystemKeyboardGate.revoke(field);
    const { selectionStart, selectionEnd } = field;
    field.blur();
    isTapped = isCalled;
    field.focus({ preventScroll: true });
    field.setSelectionRange(selectionStart, selectionEnd);
  },

  /** While the till's own keyboard types into a field, this one leaves it alone. */
  yieldTo(field: HTMLElement | null): void {
    served = field;
    if (field) shut(field);
  },

  /** Watches every field of the document from now on. */
  install(): void {
    document.addEventListener('pointerdown', ({ target }) => {
      const field = fieldAt(target as Element);
      isTapped = field !== null && !SystemKeyboardGate.shouldBlockShow(field);
      if (isTapped && field === document.activeElement) open(field!);
    }, true);
    document.addEventListener('keydown', () => void (isTapped = false), true);
    document.addEventListener('focusin', ({ target, relatedTarget }) => {
      if (!isTextField(target)) return;
      const isOut = isTextField(relatedTarget) && relatedTarget.inputMode !== 'none' && relatedTarget.closest('[data-layer]') === target.closest('[data-layer]');
      if ((isTapped || isOut) && !SystemKeyboardGate.shouldBlockShow(target)) open(target);
      else shut(target);
      isTapped = false;
    });
  },
};

/** The text field that a tap is meant for: it may fall on what stands beside the text. */
function fieldAt(target: Element): HTMLElement | null {
  const field = target.closest('button') ? null : (target.closest('label')?.control ?? target);
  return isTextField(field) ? field : null;
}

function open(field: HTMLElement): void {
  if (field.inputMode === 'none') field.inputMode = ownModes.get(field) ?? '';
}

function shut(field: HTMLElement): void {
  if (field.inputMode === 'none') return;
  ownModes.set(field, field.inputMode);
  field.inputMode = 'none';
}

/** As the `ref` of an element whose fields take more than the till's own keypads can type. */
export function allowSystemKeyboard(element: Element | null): (() => void) | undefined {
  if (!element) return;
  SystemKeyboardGate.allow(element);
  return () => SystemKeyboardGate.revoke(element);
}
