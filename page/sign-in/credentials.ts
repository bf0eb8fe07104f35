/*
 * Checks the form's fields before a request is made, and returns an empty object when nothing is
 * wrong.
 */
import type { ParseKeys } from 'i18next';

export interface Credentials {
  email: string;
  password: string;
  inviteCode: string;
}

/** The key of the text that says what is wrong with a field. */
export type FieldErrors = Partial<Record<keyof Credentials, ParseKeys>>;

const MINIMUM_PASSWORD_LENGTH = 8;

export function validate({ email, password }: Credentials, isNewAccount: boolean): FieldErrors {
  const errors: FieldErrors = {};
  if (!email.trim()) errors.email = 'layout.please-enter-email-address';
  else if (!/^[^\s@]+@[^\s@]+$/.test(email.trim())) {
    errors.email = 'layout.please-enter-a-valid-email-address';
  }
  // A login accepts a shorter password, since the account already exists: "abc" passes here, but
  // is an error for a new account.
  if (!password) errors.password = 'layout.please-enter-password';
  else if (isNewAccount && password.length < MINIMUM_PASSWORD_LENGTH) {
    errors.password = 'layout.password-must-be-at-least-8-characters';
  }
  return errors;
}
