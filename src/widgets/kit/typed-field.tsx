import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { TextField } from './fields';
import type { TypedForm, TypedNumber } from './typed-form';

interface TypedFieldProps<Entry> {
  /** Any form that has the field. */
  form: Pick<TypedForm<Entry & object, object>, 'entry' | 'fault' | 'set'> & { numbers: { readonly [Name in keyof Entry]?: TypedNumber } };
  name: keyof Entry & string;
  /** That of its number when absent. */
  label?: TextKey;
  unit?: string;
  /** Stands behind the figure: `%`. */
  suffix?: string;
  isRequired?: boolean;
  autoFocus?: boolean;
  placeholder?: string;
  maxLength?: number;
}

/** A field of a `TypedForm`: `<TypedField form={form} name="minAmount" unit="¥" />`. */
export const TypedField = observer(function TypedField<Entry>({ form, name, label = form.numbers[name]?.label, ...rest }: TypedFieldProps<Entry>) {
  const { entry, fault, set, numbers } = form;
  return <TextField {...rest} name={name} label={label ? S(label) : ''} value={String(entry[name])} isFigure={name in numbers} fault={fault?.field === name ? fault : null} onChange={(text) => set({ [name]: text } as Partial<Entry & object>)} />;
});
