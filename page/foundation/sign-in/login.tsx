/*
 * Shows the sign-in page for logging in, under its own React key.
 */
import { SignInPage } from './sign-in-page.tsx';

export default function Login() {
  return <SignInPage key="login" kind="login" />;
}
