/*
 * Shows the same page for signing up, with nothing kept from login.
 */
import { SignInPage } from './sign-in-page.tsx';

export default function SignUp() {
  return <SignInPage key="sign-up" kind="signUp" />;
}
