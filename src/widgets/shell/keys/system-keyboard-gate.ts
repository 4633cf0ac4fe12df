const allowed = new Set<Element>();

/**
 * The till has keypads of its own, and scanners type like a keyboard: the platform's soft keyboard would only
 * cover half of the screen. It stays away from every field except those that are allowed to call it.
 */
export const SystemKeyboardGate = {
  /** Allows a field, or every field inside an element. */
  allow<Target extends Element>(element: Target): Target {
    allowed.add(element);
    // A field with `autoFocus` has the cursor before it gets here.
    const { activeElement: focused } = document;
    if (focused && element.contains(focused)) openField(focused);
    return element;
  },

  revoke(element: Element): void {
    allowed.delete(element);
  },

  shouldBlockShow(focused: Element | null = document.activeElement): boolean {
    for (let element = focused; element; element = element.parentElement) if (allowed.has(element)) return false;
    return true;
  },

  /** Watches every field of the document from now on. */
  install(): void {
    document.addEventListener('focusin', ({ target }) => {
      if (!(target instanceof HTMLElement)) return;
      if (SystemKeyboardGate.shouldBlockShow(target)) target.inputMode = 'none';
      else openField(target);
    });
  },
};

function openField(field: Element): void {
  if (field instanceof HTMLElement && field.inputMode === 'none') field.inputMode = '';
}

/** As the `ref` of an element whose fields take more than the till's own keypads can type. */
export function allowSystemKeyboard(element: Element | null): (() => void) | undefined {
  if (!element) return;
  SystemKeyboardGate.allow(element);
  return () => SystemKeyboardGate.revoke(element);
}
