/*
 * Puts the login page together and decides where the cursor stands and what the keys do. The
 * form's `active` field is the one source for focus: effects carry it over to the real input
 * element, and focusing an element reports back to the form through the card. Starting and
 * disposing of the `LoginState` follow the life of the page.
 */
import { observer } from 'mobx-react-lite';
import { type MouseEvent, useCallback, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { ScreenSize } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { useKeys } from '../../widgets/shell/keys/keyboard';
import { MedicalBackground } from '../../widgets/shell/medical-background';
import type { PageProps } from '../../widgets/shell/layers/navigator';
import { tellOfBeginning } from './begin-anew';
import { CornerControls } from './corner-controls';
import { HeadsetIcon } from './icons';
import { type Inputs, LoginCard } from './login-card';
import styles from './login-screen.module.css';
import { LoginState } from './login-state';

export const LoginScreen = observer(function LoginScreen({ args }: PageProps) {
  // State and map are made once per page, in initialisers: made in the body they would be lost
  // with each drawing.
  const [state] = useState(() => new LoginState(args.isLockScreen === true));
  const [inputs] = useState((): Inputs => new Map());
  const { form } = state;

  useEffect(tellOfBeginning, []);
  useEffect(() => {
    void state.start();
    return () => state.dispose();
  }, [state]);

  const focusActive = useCallback(() => form.active && inputs.get(form.active)?.focus({ preventScroll: true }), [form, inputs]);
  useEffect(() => void focusActive(), [form.active, focusActive]);
  // A count and not a flag, so that a second refusal on the same field selects its text again.
  // Zero means that nothing has been refused yet.
  useEffect(() => {
    if (form.refusals) inputs.get(form.active!)?.select();
  }, [form, form.refusals, inputs]);

  const take = (event: KeyboardEvent): boolean => {
    // Enter on a button is left to the button, which would otherwise be pressed and log in as
    // well.
    if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) {
      if (form.firstEmpty) form.goOn();
      else void state.logIn();
      return true;
    }
    // The first character typed on a keyboard finds its field by itself, and is written there.
    if (event.key.length === 1 && document.activeElement === document.body) {
      // The focus has to move within this key event: the effect above would come only after the
      // next drawing, too late for the character. Answering false then lets the browser write it
      // into the field.
      form.goOn();
      focusActive();
    }
    return false;
  };
  // Nothing is scanned here, and some type their password as fast as a scanner.
  useKeys(take, { takesEnter: true });

  return (
    <MedicalBackground>
      <div className={styles.screen} onMouseDown={keepFocus}>
        <div className={styles.content}>
          <LoginCard state={state} inputs={inputs} />
          {shared(ScreenSize).width >= 600 && <Support phone={state.supportPhone} />}
        </div>
        <CornerControls state={state} />
      </div>
    </MedicalBackground>
  );
});

/** A tap on a button leaves the cursor in its field. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

const Support = observer(({ phone }: { phone: string }) => (
  <footer className={styles.support}>
    <span>{S('login.version', { version: '1.0.1' })}</span>
    <span className={styles.phone}>
      <HeadsetIcon size={22} />
      {S('login.support_phone')}: <strong>{phone}</strong>
    </span>
  </footer>
));
