import { type RefObject, useEffect, useRef } from 'react';
import { markField } from '../shell/keys/marked-fields';
import { writeField } from '../shell/keys/text-field';
import { NumberKeyboard } from './number-keyboard';

interface FieldKeypadProps {
  /** The form whose fields it types into. */
  form: RefObject<HTMLElement | null>;
  allowDecimal?: boolean;
  /** The green key; it also ends nothing when absent. */
  onConfirm?: () => void;
}

/** Types into the text field that has the cursor, or had it last. */
export function FieldKeypad({ form, allowDecimal = true, onConfirm }: FieldKeypadProps) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const follow = ({ target }: { target: EventTarget | null }): void => {
      if (target instanceof HTMLInputElement && !target.disabled && !target.readOnly && /^(text|tel|password|search)$/.test(target.type)) field.current = target;
      // What opens a dialog for its value has the next keys there.
      else if (target instanceof HTMLButtonElement && target.ariaHasPopup) field.current = null;
    };
    const { current: place } = form;
    // A field with `autoFocus` has the cursor before anybody listens.
    if (place?.contains(document.activeElement)) follow({ target: document.activeElement });
    place?.addEventListener('focusin', follow);
    return () => place?.removeEventListener('focusin', follow);
  }, [form]);
  const write = (change: (field: HTMLInputElement) => string): void => {
    const { current } = field;
    if (current?.isConnected) writeField(current, change(current));
  };
  return (
    // The cursor stays in its field.
    <div onPointerDown={(event) => event.preventDefault()} style={{ height: '100%' }}>
      <NumberKeyboard
        allowDecimal={allowDecimal}
        hardwareKeys={false}
        onNumberPressed={(key) => write((field) => typedText(field, key))}
        onDotPressed={() => write((field) => typedText(field, '.'))}
        onBackspacePressed={() => write((field) => (field.selectionStart === field.selectionEnd ? field.value.slice(0, -1) : typedText(field, '')))}
        onClearPressed={() => write(() => '')}
        onConfirmPressed={() => onConfirm?.()}
        renew={markField}
      />
    </div>
  );
}

/** What a key of the keypad makes of a field: it takes the place of what is selected, or comes last. A number has one point. */
export function typedText({ value, selectionStart, selectionEnd }: Pick<HTMLInputElement, 'value' | 'selectionStart' | 'selectionEnd'>, key: string): string {
  const [from, to] = selectionStart === selectionEnd ? [value.length, value.length] : [selectionStart!, selectionEnd!];
  const [before, after] = [value.slice(0, from), value.slice(to)];
  return key === '.' && (before + after).includes('.') ? value : before + key + after;
}
