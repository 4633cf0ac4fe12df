/*
 * Draws the sign-up form for a new merchant and, once the account exists, a dialog with its
 * number. RegisterState holds the values, the checks and the request, while the components here
 * read it as observers and write the choices straight back to it. A successful submit calls back
 * into showAccount, which waits for the dialog to be closed and then returns to the screen below.
 */
import { Button } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ComponentType, type FormEvent, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Industry } from '../../services/session/login/merchant-sign-up';
import { BackIcon, CheckCircleIcon, type IconProps, InfoIcon, LockIcon, ShopIcon, UserIcon } from '../../widgets/shell/icons';
import { MedicalBackground } from '../../widgets/shell/medical-background';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps, navigator } from '../../widgets/shell/layers/navigator';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import { WindowControls } from '../shell/window-controls';
import { CheckBox } from './check-box';
import { PhoneIcon } from './icons';
import styles from './register-screen.module.css';
import { type RegisterField, RegisterState } from './register-state';
import { TextField } from './text-field';

/** Opens an account for a new shop. Names have to be typed, so the platform's own keyboard may come. */
export const RegisterScreen = observer(function RegisterScreen() {
  // The initializer runs once, so the form survives re-renders. The callback may name state
  // although it is still being assigned, because it is not called before a later submit has
  // succeeded.
  const [state] = useState(() => new RegisterState((merchantId) => void showAccount(state, merchantId)));
  // After unmounting, a sign-up still under way may finish on the server, but it opens no dialog
  // and shows no error on another screen.
  useEffect(() => () => state.dispose(), [state]);
  const submit = (event: FormEvent): void => {
    // Without this the browser would submit the form itself and reload the page. The form is also
    // noValidate, so the rules in RegisterState are the ones that decide.
    event.preventDefault();
    void state.submit();
  };
  return (
    <MedicalBackground>
      <div className={styles.screen} ref={allowSystemKeyboard}>
        <form className={styles.panel} noValidate onSubmit={submit}>
          <header className={styles.header}>
            <Button variant="subtle" size="md" leftSection={<BackIcon size={20} />} onClick={() => navigator().pop()}>
              {S('register.back_to_login')}
            </Button>
            <h1>{S('register.title')}</h1>
          </header>
          <p className={styles.subtitle}>{S('login.subtitle')}</p>
          <Fields state={state} />
          <CheckBox checked={state.hasAgreed} onChange={(agreed) => (state.hasAgreed = agreed)}>
            {S('register.agree_terms')}
          </CheckBox>
          <Button fullWidth type="submit" loading={state.isLoading}>
            {S('register.submit')}
          </Button>
        </form>
        <div className={styles.window}>
          <WindowControls />
        </div>
      </div>
    </MedicalBackground>
  );
});

/**
 * An observer of its own, so that toggling a password's visibility re-renders the fields and not
 * the whole screen. The two passwords have separate switches.
 */
const Fields = observer(function Fields({ state }: { state: RegisterState }) {
  // Gathers the props that the text fields share. The name links a field to its value and its rule
  // in the form, so it has to be a RegisterField.
  const field = (name: RegisterField, Icon: ComponentType<IconProps>, label: string, placeholder: string) => ({ form: state.form, name, label, placeholder, icon: <Icon size={20} /> });
  return (
    <>
      <TextField {...field('phone', PhoneIcon, S('register.phone'), S('register.phone_hint'))} type="tel" maxLength={11} autoFocus />
      <TextField {...field('merchantName', ShopIcon, S('register.merchant_name'), S('register.merchant_name_hint'))} />
      <TextField {...field('contactPerson', UserIcon, S('register.contact'), S('register.contact_hint'))} />
      <IndustryChoice state={state} />
      <TextField
        {...field('password', LockIcon, S('register.password'), S('register.password_hint'))}
        visibility={{ isVisible: state.isPasswordVisible, toggle: () => (state.isPasswordVisible = !state.isPasswordVisible) }}
      />
      <TextField
        {...field('confirmPassword', LockIcon, S('register.confirm_password'), S('register.confirm_password_hint'))}
        visibility={{ isVisible: state.isConfirmationVisible, toggle: () => (state.isConfirmationVisible = !state.isConfirmationVisible) }}
      />
    </>
  );
});

/**
 * Two buttons that act as radio buttons: the one equal to state.industry is checked, and as the
 * state starts with retail, there is no moment without a choice.
 */
const IndustryChoice = observer(function IndustryChoice({ state }: { state: RegisterState }) {
  // Each entry holds the value that is sent, the name and the description. It is built during
  // render so that the texts follow the localization service.
  const industries: readonly [Industry, string, string][] = [
    ['retail', S('register.retail'), S('register.retail_desc')],
    ['catering', S('register.catering'), S('register.catering_desc')],
  ];
  return (
    <fieldset className={styles.industry}>
      <legend>
        <ShopIcon /> {S('register.industry')}
      </legend>
      {industries.map(([industry, name, description]) => (
        <button type="button" key={industry} role="radio" aria-checked={industry === state.industry} onClick={() => (state.industry = industry)}>
          <strong>{name}</strong>
          <small>{description}</small>
        </button>
      ))}
    </fieldset>
  );
});

/**
 * Reads the form before the screen is popped and leaves the password out of the summary.
 */
async function showAccount({ form, industry }: RegisterState, merchantId: string): Promise<void> {
  // The translated labels serve as keys, so they must differ: two equal ones would leave a single
  // row with the later value. Rows appear in the order written here.
  const rows = {
    [S('register.row_merchant')]: merchantId,
    [S('register.row_phone')]: form.values.phone,
    [S('register.row_name')]: form.values.merchantName,
    [S('register.row_industry')]: S(industry === 'retail' ? 'register.edition_retail' : 'register.edition_catering'),
  };
  // The new merchant needs this number to log in, so the dialog cannot be dismissed casually and
  // has to be closed with its button.
  await ask(AccountDialog, { merchantId, rows }, { dismissible: false });
  // Has to follow the awaited dialog, since pop takes away whatever is on top.
  navigator().pop();
}

/**
 * Gets the number twice: in the rows as one of the details, and by itself for the reminder at the
 * bottom.
 */
function AccountDialog({ merchantId, rows, close }: { merchantId: string; rows: Readonly<Record<string, string>> } & DialogProps<void>) {
  return (
    <DialogFrame title={S('register.done')} icon={<CheckCircleIcon size={30} />} actions={<Button onClick={() => close()}>{S('register.to_login')}</Button>}>
      <p className={styles.welcome}>{S('register.welcome')}</p>
      <dl className={styles.account}>
        {Object.entries(rows).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <div className={styles.note}>
        <strong>
          <InfoIcon /> {S('register.important')}
        </strong>
        {S('register.remember', { id: merchantId })}
      </div>
    </DialogFrame>
  );
}
