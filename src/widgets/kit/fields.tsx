import { type InputHTMLAttributes, type ReactNode, type Ref, useEffect, useRef } from 'react';
import { ErrorIcon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { goToFirst } from '../shell/keys/text-field';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import styles from './fields.module.css';

interface CardProps {
  title: TextKey;
  /** What follows from the fields, at the end of the title's line. */
  sum?: ReactNode;
  children: ReactNode;
}

/** A group of fields in a form. */
export const Card = ({ title, sum, children }: CardProps) => (
  <section className={styles.card}>
    <header>
      <h3>{S(title)}</h3>
      {sum}
    </header>
    {children}
  </section>
);

/** A field with its label beside it. */
export const FieldRow = ({ label, children }: { label: TextKey; children: ReactNode }) => (
  <div className={styles.row}>
    <span>{S(label)}</span>
    {children}
  </div>
);

interface FieldProps {
  label: ReactNode;
  isRequired?: boolean;
  /** Why what was typed is refused. The cursor goes there with each new one, also if it says the same. */
  fault?: { message: string } | null;
  children: ReactNode;
}

/** Label above, whatever is typed into or chosen from below. */
export function Field({ label, isRequired, fault, children }: FieldProps) {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (fault) goToFirst(() => place.current?.querySelectorAll('input, textarea'));
  }, [fault]);
  return (
    <div ref={place} className={styles.field} data-wrong={fault ? true : undefined}>
      <span>
        {label}
        {isRequired && ' *'}
      </span>
      {children}
      {fault && (
        <p role="alert">
          <ErrorIcon size={20} />
          {fault.message}
        </p>
      )}
    </div>
  );
}

interface TextFieldProps extends Omit<FieldProps, 'children' | 'label'>, Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange' | 'value'> {
  label: string;
  value: string;
  onChange: (text: string) => void;
  /** Stands inside, before a figure: `¥`. */
  unit?: string;
  /** Stands behind it: `%`. */
  suffix?: string;
  /** Figures stand at the right, and are typed on the form's keypad where it has one. */
  isFigure?: boolean;
  inputRef?: Ref<HTMLInputElement>;
}

/** Forms with a `FieldKeypad` are marked with `data-keypad`. */
const allowWithoutKeypad = (field: HTMLInputElement | null) => (field?.closest('[data-keypad]') ? undefined : allowSystemKeyboard(field));

/** `<TextField label={S('…')} value={draft.name} onChange={(name) => draft.set({ name })} />` */
export const TextField = ({ label, value, onChange, unit, suffix, isFigure = false, isRequired, fault, inputRef = isFigure ? allowWithoutKeypad : allowSystemKeyboard, ...attributes }: TextFieldProps) => (
  <Field label={label} isRequired={isRequired} fault={fault}>
    <label className={styles.typed} data-figure={isFigure || undefined}>
      {unit && <small>{unit}</small>}
      <input ref={inputRef} aria-label={label} autoComplete="off" value={value} onChange={({ target }) => onChange(target.value)} {...attributes} />
      {suffix && <small>{suffix}</small>}
    </label>
  </Field>
);
