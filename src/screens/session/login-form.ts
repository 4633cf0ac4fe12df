import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { RememberedLogin } from '../../services/session/login/remembered-login';
import type { LoginType } from '../../services/session/storage-service';
import { CheckedForm, isMobilePhone, type Rule } from './checked-form';

export type LoginField = 'phone' | 'password' | 'merchantId' | 'employeeNo' | 'employeePassword';

export const fieldsOf: Readonly<Record<LoginType, readonly LoginField[]>> = {
  phone: ['phone', 'password'],
  employee: ['merchantId', 'employeeNo', 'employeePassword'],
};

const checkPassword = (password: string): string | null => (password ? (password.length < 6 ? S('login.password_min_length') : null) : S('login.password_required'));

const rules: Readonly<Record<LoginField, Rule<LoginField>>> = {
  phone: (phone) => (phone ? (isMobilePhone(phone) ? null : S('login.phone_invalid')) : S('login.phone_required')),
  password: checkPassword,
  merchantId: (merchantId) => (merchantId ? null : S('login.phone_required')),
  employeeNo: (employeeNo) => (employeeNo ? null : S('login.employee_id_required')),
  employeePassword: checkPassword,
};

/** What is typed on the login screen: as the owner, or as an employee. */
export class LoginForm {
  readonly texts = new CheckedForm(rules);
  type: LoginType = 'phone';
  remember = false;
  isPasswordVisible = false;
  /** The field that had the cursor last: the number pad types into it. */
  active: LoginField | null = null;
  /** How often a login was refused. */
  refusals = 0;
  /** The login that was filled in. Its password stays out of the fields: whoever stands here could read it there. */
  private remembered: RememberedLogin | null = null;

  constructor() {
    makeAutoObservable<this, 'remembered'>(this, { texts: false, remembered: observableRef }, { deep: false, autoBind: true });
  }

  get fields(): readonly LoginField[] {
    return fieldsOf[this.type];
  }

  get firstEmpty(): LoginField | undefined {
    return this.fields.find((field) => !this.texts.values[field] && !this.isKnown(field));
  }

  get login(): RememberedLogin {
    const { phone, merchantId, employeeNo } = this.texts.values;
    return { type: this.type, phone, merchantId, employeeNo, password: this.texts.values[this.passwordField] || this.rememberedPassword };
  }

  /** Whether this is a password that need not be typed. */
  isKnown(field: LoginField): boolean {
    return field === this.passwordField && this.rememberedPassword !== '';
  }

  show(type: LoginType): void {
    if (type === this.type) return;
    this.type = type;
    // What is typed next must not land in a field that is out of sight.
    if (this.active) this.goOn();
  }

  /** Moves the cursor to the first field with nothing in it. */
  goOn(): void {
    this.active = this.firstEmpty ?? this.fields.at(-1)!;
  }

  /** Puts the cursor on the password: what is typed next takes its place. */
  refuse(): void {
    this.active = this.fields.at(-1)!;
    this.refusals++;
  }

  check(): boolean {
    return this.texts.check(this.fields.filter((field) => this.texts.values[field] || !this.isKnown(field)));
  }

  fillIn(login: RememberedLogin): void {
    const { type, phone, merchantId, employeeNo } = login;
    this.texts.set(type === 'phone' ? { phone, password: '' } : { merchantId, employeeNo, employeePassword: '' });
    this.remembered = login;
    this.show(type);
  }

  private get passwordField(): LoginField {
    return this.fields.at(-1)!;
  }

  /** It belongs to the account that was filled in, and to no other that is typed over it. */
  private get rememberedPassword(): string {
    const { remembered, type, texts } = this;
    if (remembered?.type !== type) return '';
    const account = type === 'phone' ? (['phone'] as const) : (['merchantId', 'employeeNo'] as const);
    return account.every((field) => texts.values[field] === remembered[field]) ? remembered.password : '';
  }
}
