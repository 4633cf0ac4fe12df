/*
 * Shows the card in which somebody logs in or unlocks the till: a heading or the reason of a
 * refusal, the fields, and a number pad. What is typed, which kind of login is shown and which
 * field is active live in the form of `LoginState`; the components only read it and call back into
 * it. Each field enters its input element into the shared `inputs` map, through which the pad
 * finds the element it types into. An open till shows both kinds of login as panes side by side, a
 * locked one shows a single kind and a button for the other.
 */
import { Loader } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ComponentType, useLayoutEffect, useRef } from 'react';
import { S } from '../../l10n/localization-service';
import type { LoginType } from '../../services/session/storage-service';
import { type IconProps, LockIcon, ShopIcon, UserIcon } from '../../widgets/shell/icons';
import { CheckBox } from './check-box';
import { PhoneIcon } from './icons';
import styles from './login-card.module.css';
import { fieldsOf, type LoginField } from './login-form';
import type { LoginState } from './login-state';
import { NumberPad } from './number-pad';
import { TextField } from './text-field';

/** The fields as they stand on the screen. */
export type Inputs = Map<LoginField, HTMLInputElement>;

interface LoginCardProps {
  state: LoginState;
  inputs: Inputs;
}

/**
 * The order decides both the order of the tabs and which pane a scroll position means: index 0 is
 * the phone login, index 1 the employee's.
 */
const types: readonly LoginType[] = ['phone', 'employee'];

export const LoginCard = observer(function LoginCard({ state, inputs }: LoginCardProps) {
  const { form, isLockScreen } = state;
  // On the usual login screen the pad stays away until a field has become active; on a locked till
  // it stands there from the start.
  const isPadShown = isLockScreen || form.active !== null;
  return (
    <section className={styles.card}>
      {isLockScreen ? <LockHeader state={state} /> : <Header state={state} />}
      {isLockScreen ? <Fields type={form.type} state={state} inputs={inputs} /> : <Tabs state={state} inputs={inputs} />}
      {isPadShown && <NumberPad target={() => inputs.get(form.active!)} onConfirm={() => void state.logIn()} />}
    </section>
  );
});

/** Why a login was refused stands where everybody looks, and moves nothing. */
const Header = observer(({ state: { problem } }: { state: LoginState }) => (
  <header className={styles.header}>
    {problem ? (
      <Problem text={problem} />
    ) : (
      <>
        <h1>{S('login.title')}</h1>
        <p>{S('login.subtitle')}</p>
      </>
    )}
  </header>
));

const Problem = ({ text }: { text: string }) => (
  <p className={styles.problem} role="alert">
    {text}
  </p>
);

const LockHeader = observer(function LockHeader({ state: { form, lockedUserName, problem } }: { state: LoginState }) {
  // The button offers the kind that is not shown. `form.show` also moves an active cursor, so the
  // pad does not go on typing into a field that has left the screen.
  const other = form.type === 'phone' ? 'employee' : 'phone';
  return (
    <header className={styles.locked}>
      <LockIcon size={40} />
      <div>
        <h1>{S('login.lock_screen_title')}</h1>
        <p>
          {S('login.lock_screen_user')}: <strong>{lockedUserName}</strong>
        </p>
        {problem ? <Problem text={problem} /> : <p>{S('login.lock_screen_hint')}</p>}
      </div>
      <button type="button" onClick={() => form.show(other)}>
        {S(other === 'phone' ? 'login.unlock_as_owner' : 'login.unlock_as_employee')}
      </button>
    </header>
  );
});

/** Both kinds of login side by side: a tap or a swipe brings the other one. */
const Tabs = observer(function Tabs({ state, inputs }: LoginCardProps) {
  const { form } = state;
  // In a view 400 wide, a `scrollLeft` of 240 gives 0.6, which rounds to 1 and means the employee
  // pane; at 160 it is 0.4 and still the phone pane.
  const panes = useRef<HTMLDivElement>(null);
  // Where texts run from right to left, so do the panes: the distance is negative there.
  const shown = (): LoginType => types[Math.round(Math.abs(panes.current!.scrollLeft) / panes.current!.clientWidth)]!;
  // Brings the pane into view after a tap on a tab or a change made by the form itself. It has to
  // run before painting, or the former pane would flash up.
  useLayoutEffect(() => {
    const view = panes.current!;
    const pane = view.children[types.indexOf(form.type)] as HTMLElement;
    // After a swipe the position already fits the type, so nothing is set and the finger keeps
    // control. After a tap the scroll event reports the type that is already chosen, and
    // `form.show` ignores it: the two cannot chase each other.
    if (shown() !== form.type) view.scrollLeft = pane.offsetLeft - view.offsetLeft;
  }, [form.type]);
  return (
    <>
      <nav className={styles.tabs} role="tablist">
        {types.map((type) => (
          <button type="button" key={type} role="tab" aria-selected={type === form.type} onClick={() => form.show(type)}>
            {S(type === 'phone' ? 'login.phone_tab' : 'login.merchant_id_tab')}
          </button>
        ))}
      </nav>
      <div ref={panes} className={styles.panes} onScroll={() => form.show(shown())}>
        {types.map((type) => (
          <div key={type} className={styles.pane} inert={type !== form.type}>
            <Fields type={type} state={state} inputs={inputs} />
          </div>
        ))}
      </div>
    </>
  );
});

/**
 * The hints are functions so that they are translated when a field is drawn, not once when the
 * module loads.
 */
const looks: Readonly<Record<LoginField, { Icon: ComponentType<IconProps>; hint: () => string }>> = {
  phone: { Icon: PhoneIcon, hint: () => S('login.phone_placeholder') },
  password: { Icon: LockIcon, hint: () => S('login.password_placeholder') },
  merchantId: { Icon: ShopIcon, hint: () => S('login.merchant_id_placeholder') },
  employeeNo: { Icon: UserIcon, hint: () => S('login.employee_id_placeholder') },
  employeePassword: { Icon: LockIcon, hint: () => S('login.password_placeholder') },
};

const Fields = observer(function Fields({ type, state, inputs }: LoginCardProps & { type: LoginType }) {
  const { form, isLoading } = state;
  // One switch serves both password fields: uncovering one uncovers the other as well.
  const visibility = { isVisible: form.isPasswordVisible, toggle: () => (form.isPasswordVisible = !form.isPasswordVisible) };
  return (
    <div className={type === 'phone' ? styles.phone : styles.fields}>
      {fieldsOf[type].map((field) => {
        // The map only gains or replaces entries: a field that goes away leaves its element behind
        // until it is mounted again. `data-figure` falls back to undefined because React would
        // write out a false as text.
        const { Icon, hint } = looks[field];
        return (
          <TextField
            key={field}
            ref={(input) => void (input && inputs.set(field, input))}
            form={form.texts}
            name={field}
            data-figure={field === 'employeeNo' || undefined}
            placeholder={hint()}
            isKnown={form.isKnown(field)}
            icon={<Icon size={22} />}
            visibility={field === 'password' || field === 'employeePassword' ? visibility : undefined}
            onFocus={() => (form.active = field)}
          />
        );
      })}
      <CheckBox checked={form.remember} onChange={(remember) => (form.remember = remember)}>
        {S('login.remember_password')}
      </CheckBox>
      <button type="button" className={styles.logIn} disabled={isLoading} onClick={() => void state.logIn()}>
        {isLoading ? <Loader size={24} color="white" /> : S('login.login_btn')}
      </button>
    </div>
  );
});
