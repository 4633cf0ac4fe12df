/** What a key of the keypad makes of a field: it takes the place of what is selected, or comes last. A number has one point. */
export function typedText({ value, selectionStart, selectionEnd }: Pick<HTMLInputElement, 'value' | 'selectionStart' | 'selectionEnd'>, key: string): string {
  const [from, to] = selectionStart === selectionEnd ? [value.length, value.length] : [selectionStart!, selectionEnd!];
  const [before, after] = [value.slice(0, from), value.slice(to)];
  return key === '.' && (before + after).includes('.') ? value : before + key + after;
}
