import { PasswordInput, TextInput, type TextInputProps } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import type { CheckedForm } from './checked-form';
import { EyeIcon, EyeOffIcon } from './icons';
import styles from './text-field.module.css';

interface TextFieldProps<Field extends string> extends Pick<TextInputProps, 'label' | 'placeholder' | 'leftSection' | 'maxLength' | 'type' | 'ref' | 'onFocus'> {
  form: CheckedForm<Field>;
  name: Field;
  /** For a password: whether it can be read, and what the button with the eye does. */
  visibility?: { isVisible: boolean; toggle: () => void };
}

export const TextField = observer(function TextField<Field extends string>({ form, name, visibility, ...rest }: TextFieldProps<Field>) {
  const props = {
    ...rest,
    name,
    size: 'md',
    className: styles.field,
    autoComplete: 'off',
    value: form.values[name],
    onChange: ({ currentTarget }: { currentTarget: HTMLInputElement }) => form.set({ [name]: currentTarget.value } as Partial<Record<Field, string>>),
    error: form.complaint(name),
  };
  if (!visibility) return <TextInput {...props} />;
  return <PasswordInput {...props} type={undefined} visible={visibility.isVisible} onVisibilityChange={visibility.toggle} visibilityToggleIcon={Eye} />;
});

const Eye = ({ reveal }: { reveal: boolean }) => (reveal ? <EyeIcon size={22} /> : <EyeOffIcon size={22} />);
