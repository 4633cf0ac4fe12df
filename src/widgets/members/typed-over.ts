import { typedText } from '../kit/field-keypad';
import { isTextField } from '../shell/keys/text-field';

/** What a key of a dialog's own keypad makes of the text in the field of that `name`: it takes the place of what is marked there, or comes last. */
export function typedOver(name: string, text: string, key: string): string {
  const { activeElement: field } = document;
  return typedText(isTextField(field) && field.name === name ? field : { value: text, selectionStart: null, selectionEnd: null }, key);
}

/** The same for its key 删除. */
export function erasedFrom(name: string, text: string): string {
  const rest = typedOver(name, text, '');
  return rest === text ? text.slice(0, -1) : rest;
}
