import { navigator } from '../layers/navigator';

type TextField = HTMLInputElement | HTMLTextAreaElement;

const typed = /^(text|tel|password|search|number|email|url)$/;

export const isTextField = (target: EventTarget | null): target is TextField => {
  const { tagName, type } = (target ?? {}) as Partial<TextField>;
  return tagName === 'TEXTAREA' || (tagName === 'INPUT' && typed.test(type!));
};

/** Writes into a field that learns of it as of a key that was pressed. The cursor stands at the end, unless said otherwise. */
export function writeField(field: TextField, text: string, from: number | null = text.length, to = from): void {
  const { prototype } = field.tagName === 'INPUT' ? HTMLInputElement : HTMLTextAreaElement;
  Object.getOwnPropertyDescriptor(prototype, 'value')!.set!.call(field, text);
  field.dispatchEvent(new Event('input', { bubbles: true }));
  // Fields for numbers have no place for the cursor.
  if (field.selectionStart !== null) field.setSelectionRange(from, to);
}

/** Answers how to bring back what stands in the field now. */
export function rememberField(field: TextField): () => void {
  const { value, selectionStart, selectionEnd } = field;
  return () => {
    if (field.isConnected && field.value !== value) writeField(field, value, selectionStart, selectionEnd);
  };
}

/**
 * Leads the cursor to a field of whatever is in front, by its `name`, and marks what stands there: for whoever asks for a value,
 * before the message comes.
 */
export const goToField = (name: string): void => goToFirst(() => frontElement()?.querySelectorAll(`[name="${CSS.escape(name)}"]`));

/** A dialog that has just been closed still stands there, and one that was asked for doesn't yet. */
const frontElement = (): Element | undefined => document.querySelectorAll('[data-layer]')[navigator().layers.length - 1];

/** To the first of these that can be seen and used; a list to choose from opens. One that is still to be drawn, or closed while a form is saved, is waited for a moment. */
export function goToFirst(find: () => Iterable<HTMLElement> | undefined, frames = 5): void {
  const field = [...(find() ?? [])].find((field) => field.getClientRects().length > 0 && !field.matches(':disabled'));
  if (!field) return void (frames > 0 && requestAnimationFrame(() => goToFirst(find, frames - 1)));
  field.focus();
  if (isTextField(field)) field.select();
  if ('opens' in field.dataset) field.click();
}

/** Takes the cursor out of the text field it stands in: the next keys are meant for what was tapped. */
export function leaveField(): void {
  const { activeElement } = document;
  if (isTextField(activeElement)) activeElement.blur();
}
