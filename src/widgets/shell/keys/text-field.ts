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
