/*
 * Shows the login and the sign-up form as one component, told apart by `kind`. Submitting
 * validates the fields and then passes the request to `run` from `useSignIn`, which also supplies
 * the running state and the failure shown here. Success has no code of its own in `submit`: once
 * the auth store holds a token, the next render navigates away. The link between the forms carries
 * the typed address in the router's state and keeps the query, so the redirect target isn't lost.
 */
import { ArrowRight, LoaderCircle } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Link, Navigate, useLocation } from 'react-router';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { websitePage } from '#page/foundation/build-settings.ts';
import { trackSignupFailed } from '#page/foundation/usage-events.ts';
import { ApplicationMark } from '#page/kit/components/application-mark.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { DotBackground } from '#page/kit/components/workspace-background.tsx';
import { type Credentials, type FieldErrors, validate } from './credentials.ts';
import { ProviderButtons } from './provider-buttons.tsx';
import { signIn, signUp } from './sign-in-requests.ts';
import { signInTarget } from './target.ts';
import { type SignInFailure, useSignIn } from './use-sign-in.ts';

/**
 * `as const` keeps the text keys as literals, so `t` can check them, and the type of `kind` comes
 * from these names. `refused` is shown for a refusal and `failed` for other failures.
 */
const KINDS = {
  login: {
    title: 'layout.login',
    submit: 'layout.log-in',
    running: 'layout.logging-in',
    refused: 'layout.login-failed-please-check-your-email-and-password',
    failed: 'layout.login-failed-please-try-again',
    other: { path: '/signup', title: 'layout.sign-up' },
  },
  signUp: {
    title: 'layout.sign-up',
    submit: 'layout.sign-up',
    running: 'layout.signing-up',
    refused: 'layout.sign-up-failed-please-check-your-email-and-password',
    failed: 'layout.sign-up-failed-please-try-again',
    other: { path: '/login', title: 'layout.login' },
  },
} as const;

export default function SignInPage({ kind }: { kind: keyof typeof KINDS }) {
  const { t } = useTranslation();
  const location = useLocation();
  // Selects a boolean, so a token that is merely replaced by another doesn't render the page
  // again.
  const isSignedIn = useAuthStore(({ token }) => Boolean(token));
  /** Their login has expired, unless there is none. */
  const [last] = useState(getAuthStore);
  const { isRunning, failure, fail, run } = useSignIn();
  // Keep the e-mail address when switching between the two forms.
  const [email, setEmail] = useState<string>(location.state?.email ?? last.email ?? '');
  // Unlike the address, the password isn't put in the router's state, which the browser keeps with
  // its history.
  const [password, setPassword] = useState('');
  const [inviteCode, setInviteCode] = useState('');
  const [errors, setErrors] = useState<FieldErrors>({});
  // Lets `submit` find the first faulty input by its name and focus it.
  const form = useRef<HTMLFormElement>(null);

  // This comes after the hooks, because React needs the same ones on each render.
  if (isSignedIn) {
    // Another user doesn't belong where the last one was.
    const isOther = last.user_id !== null && last.sessionNumber !== getAuthStore().sessionNumber;
    // For the same user, "?redirect=%2Fhome%3Fsection%3Dspaces" leads to "/home?section=spaces";
    // another user starts at "/". `replace` keeps Back from returning to the form.
    return <Navigate to={isOther ? '/' : signInTarget(location.search)} replace />;
  }

  const isNewAccount = kind === 'signUp';
  const texts = KINDS[kind];
  // The link at the bottom is left out when there is no such page.
  const privacyPolicy = websitePage('/privacy-policy');

  async function submit(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    const credentials: Credentials = { email, password, inviteCode };
    const found = validate(credentials, isNewAccount);
    // Set even when nothing was found, which clears the errors of the previous attempt.
    setErrors(found);
    // Object keys keep the order in which `validate` added them: with both fields empty, `first`
    // is 'email' and the focus goes there.
    const [first] = Object.keys(found);
    if (first) {
      if (isNewAccount) trackSignupFailed('validation');
      form.current?.querySelector<HTMLInputElement>(`[name="${first}"]`)?.focus();
      return;
    }
    // The password is sent exactly as typed, since spaces may belong to it, while the address and
    // the code are trimmed. React doesn't await this handler, so a rejection has to end in the
    // `catch`; the message on screen comes from `failure`.
    await run(() =>
      isNewAccount
        ? signUp(email.trim(), password, inviteCode.trim())
        : signIn(email.trim(), password),
    ).catch(() => {
      if (isNewAccount) trackSignupFailed('request_error');
    });
  }

  /** Clears a field's error as soon as the user edits it. */
  const field = (name: keyof Credentials, change: (value: string) => void) => ({
    name,
    readOnly: isRunning,
    state: errors[name] ? ('error' as const) : ('default' as const),
    note: errors[name] && t(errors[name]),
    // The updater starts from the latest errors: editing the password clears its own error and
    // leaves that of the address. An undefined entry counts as no error.
    onChange: (event: { target: HTMLInputElement }) => {
      change(event.target.value);
      setErrors((current) => ({ ...current, [name]: undefined }));
    },
  });

  // The focus starts on the password when an address is already known, otherwise on the address.
  // React applies `autoFocus` on mounting, so typing doesn't move it. The `alert` element stays in
  // place while empty, so that a failure appears as a change inside it, which screen readers
  // announce.
  return (
    // Starts at a fixed height, so that errors and extra fields don't move what is above them.
    <main className="relative flex min-h-dvh flex-col items-center px-6 pt-[max(40px,20dvh)] pb-10">
      {/* Leaves the middle to the form. */}
      <div className="absolute inset-0 mask-radial-from-35% mask-radial-at-center mask-radial-from-transparent mask-radial-to-black">
        <DotBackground />
      </div>
      <div className="relative w-full max-w-[360px]">
        <ApplicationMark className="mb-8 size-10" />
        <header className="mb-6 flex items-baseline justify-between gap-4">
          <h1 className="font-semibold text-ds-text-page tracking-tight">{t(texts.title)}</h1>
          <Button asChild variant="text" size="sm" className="px-0!">
            <Link
              to={{ pathname: texts.other.path, search: location.search }}
              state={{ email }}
              replace
            >
              {t(texts.other.title)}
              <ArrowRight aria-hidden className="rtl:rotate-180" />
            </Link>
          </Button>
        </header>
        {last.user_id !== null && !isNewAccount && (
          <p className="mb-6 text-balance text-ds-ink-muted-default text-ds-text-base">
            {t('layout.login-expired')}
          </p>
        )}
        <form ref={form} noValidate onSubmit={submit} className="flex flex-col gap-4">
          <Input
            {...field('email', setEmail)}
            title={t('layout.email')}
            placeholder={t('layout.enter-your-email')}
            value={email}
            type="email"
            autoComplete="username"
            autoFocus={!email}
          />
          <Input
            {...field('password', setPassword)}
            title={t('layout.password')}
            placeholder={t('layout.enter-your-password')}
            value={password}
            type="password"
            autoComplete={isNewAccount ? 'new-password' : 'current-password'}
            autoFocus={!!email}
          />
          {isNewAccount && (
            <Input
              {...field('inviteCode', setInviteCode)}
              title={t('layout.invitation-code-optional')}
              placeholder={t('layout.enter-your-invite-code')}
              value={inviteCode}
              autoComplete="off"
            />
          )}
          <div role="alert">{failure && <Failure {...failure} texts={texts} />}</div>
          <Button type="submit" size="xl" isBusy={isRunning} className="w-full justify-center">
            {isRunning && <LoaderCircle aria-hidden className="animate-spin" />}
            {t(isRunning ? texts.running : texts.submit)}
          </Button>
        </form>
        <ProviderButtons inviteCode={inviteCode.trim()} isDisabled={isRunning} onFailure={fail} />
        {isNewAccount && privacyPolicy && (
          <p className="mt-6 text-center text-ds-ink-muted-default text-ds-text-meta">
            <a
              href={privacyPolicy}
              target="_blank"
              rel="noreferrer"
              className="underline underline-offset-2 hover:text-ds-ink-default-default"
            >
              {t('layout.privacy-policy')}
            </a>
          </p>
        )}
      </div>
    </main>
  );
}

/**
 * Accepts the texts of either form, as both have the same keys.
 */
interface FailureProps extends SignInFailure {
  texts: (typeof KINDS)[keyof typeof KINDS];
}

/**
 * Shows the form's general sentence, with the reason in smaller type below it; without a reason
 * the sentence stands alone.
 */
function Failure({ isRefusal, reason, texts }: FailureProps) {
  const { t } = useTranslation();
  return (
    <div className="rounded-field bg-ds-bg-error-subtle-default px-3 py-2 text-ds-error-text">
      <p>{t(isRefusal ? texts.refused : texts.failed)}</p>
      {reason && <p className="text-ds-text-meta opacity-80">{reason}</p>}
    </div>
  );
}
