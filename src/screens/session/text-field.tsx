import { observer } from 'mobx-react-lite';
import { type InputHTMLAttributes, type ReactNode, type Ref, useEffect } from 'react';
import { EyeIcon } from '../../widgets/shell/icons';
import { goToField } from '../../widgets/shell/keys/text-field';
import type { CheckedForm } from './checked-form';
import { EyeOffIcon } from './icons';
import styles from './text-field.module.css';

interface TextFieldProps<Field extends string> extends Pick<InputHTMLAttributes<HTMLInputElement>, 'placeholder' | 'maxLength' | 'type' | 'autoFocus' | 'onFocus'> {
  form: CheckedForm<Field>;
  name: Field;
  icon: ReactNode;
  label?: string;
  ref?: Ref<HTMLInputElement>;
  /** For a password: whether it can be read, and what the button with the eye does. */
  visibility?: { isVisible: boolean; toggle: () => void };
  /** The till has a text of its own, which stands for what is not typed and is never shown. */
  isKnown?: boolean;
}

/** Made of plain elements: the login must stand at once, on the slowest machine too. */
export const TextField = observer(function TextField<Field extends string>({ form, name, icon, label, visibility, isKnown, type, placeholder, ...input }: TextFieldProps<Field>) {
  const complaint = form.complaint(name);
  const fault = form.fault?.field === name ? form.fault : null;
  useEffect(() => {
    if (fault) goToField(name);
  }, [fault, name]);
  return (
    <div>
      <label className={styles.field}>
        {label}
        {/* Around a password, and not on it: it gives way to what is typed, and a scanned code is none. */}
        <span className={styles.box} data-codes={visibility && true}>
          {icon}
          <input
            {...input}
            name={name}
            placeholder={isKnown ? '••••••••' : placeholder}
            data-known={isKnown || undefined}
            type={visibility && !visibility.isVisible ? 'password' : type}
            autoComplete="off"
            aria-invalid={complaint !== null}
            value={form.values[name]}
            onChange={({ currentTarget }) => form.set({ [name]: currentTarget.value } as Partial<Record<Field, string>>)}
          />
          {visibility && (
            <button type="button" tabIndex={-1} aria-hidden onClick={visibility.toggle}>
              {visibility.isVisible ? <EyeIcon size={22} /> : <EyeOffIcon size={22} />}
            </button>
          )}
        </span>
      </label>
      {complaint && <p className={styles.complaint}>{complaint}</p>}
    </div>
  );
});
