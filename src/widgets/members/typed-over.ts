import { typedText } from '../kit/field-keypad';
import { isTextField } from '../shell/keys/text-field';

/** What a key of a dialog's own keypad makes of the text in the field of that `name`: it takes the place of what is marked there, or comes last. */
export function typedOver(name: string, text: string, key: string): string {
  const { activeElement: field } = document;
  if (!isTextField(field) || field.name !== name) return typedText({ value: text, selectionStart: null, selectionEnd: null }, key);
  const typed = typedText(field, key);
  // A 1 in the place of a marked 1 would leave it marked, and the next key would take its place.
  field.setSelectionRange(field.value.length, field.value.length);
  return typed;
}

/** The same for its key 删除. */
export function erasedFrom(name: string, text: string): string {
  const rest = typedOver(name, text, '');
  return rest === text ? text.slice(0, -1) : rest;
}
