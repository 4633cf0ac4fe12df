/*
 * Holds the sign-up form's state and sends it to the server. A submit passes the field rules, then
 * the consent, then the request, and ends in either the callback with the new merchant number or
 * an error message. Once dispose has been called, both outcomes are silent.
 */
import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { type Industry, signUpMerchant } from '../../services/session/login/merchant-sign-up';
import { debugLog } from '../../utils/debug-logger';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { CheckedForm, isMobilePhone, type Rule } from './checked-form';

export type RegisterField = 'phone' | 'merchantName' | 'contactPerson' | 'password' | 'confirmPassword';

/**
 * A rule returns null for a good value and otherwise the complaint to show. An empty field gets
 * its own message before the format is looked at.
 */
const rules: Readonly<Record<RegisterField, Rule<RegisterField>>> = {
  phone: (phone) => (phone ? (isMobilePhone(phone) ? null : S('register.phone_invalid')) : S('register.phone_required')),
  merchantName: (name) => (name ? (name.length < 2 ? S('register.merchant_name_min') : null) : S('register.merchant_name_required')),
  contactPerson: (name) => (name ? null : S('register.contact_required')),
  // Six and twenty characters both pass, five and twenty-one do not.
  password: (password) => (password ? (password.length < 6 || password.length > 20 ? S('register.password_min') : null) : S('register.password_required')),
  confirmPassword: (again, { password }) => (again ? (again === password ? null : S('register.password_mismatch')) : S('register.confirm_password_required')),
};

/** A new shop on its way to an account. */
export class RegisterState {
  readonly form = new CheckedForm(rules);
  industry: Industry = 'retail';
  hasAgreed = false;
  isPasswordVisible = false;
  isConfirmationVisible = false;
  isLoading = false;
  private hasGone = false;

  constructor(private readonly onRegistered: (merchantId: string) => void) {
    makeAutoObservable<this, 'hasGone' | 'onRegistered'>(this, { form: false, hasGone: false, onRegistered: false }, { deep: false, autoBind: true });
  }

  async submit(): Promise<void> {
    if (this.isLoading || !this.form.check()) return;
    MessageBar.hide('error');
    if (!this.hasAgreed) return this.showError(S('register.agree_required'));
    // Set before the first await, so a second click meets the guard above.
    this.isLoading = true;
    const { phone, merchantName, contactPerson, password } = this.form.values;
    try {
      const merchantId = await signUpMerchant({ phone, merchantName, contactPerson, password, industry: this.industry });
      // The screen may have closed during the request.
      if (!this.hasGone) this.onRegistered(merchantId);
    } catch (error) {
      debugLog(`❌ 商户注册失败: ${String(error)}`);
      // The message of the thrown error is what the user reads.
      this.showError((error as Error).message);
    } finally {
      // Runs after failures too, so the user can correct the form and try again.
      this.isLoading = false;
    }
  }

  dispose(): void {
    this.hasGone = true;
  }

  private showError(message: string): void {
    if (!this.hasGone) MessageBar.show(message, { kind: 'error' });
  }
}
