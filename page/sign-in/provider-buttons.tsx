/*
 * Offers the providers below the form, or renders nothing where the host can't run that flow. A
 * click resolves once the browser has opened, so `onFailure` hears only of failures up to that
 * point. The session arrives later, through `onProviderReturn`.
 */
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { canSignInWithProvider, type Provider, startProviderSignIn } from './provider-sign-in.ts';

const PROVIDERS: [
  Provider,
  'layout.continue-with-google-sign-up' | 'layout.continue-with-github-sign-up',
][] = [
  ['google', 'layout.continue-with-google-sign-up'],
  ['github', 'layout.continue-with-github-sign-up'],
];

interface Props {
  /**
   * Passed to both providers, because either may create the account; an empty code becomes
   * undefined in the later request.
   */
  inviteCode: string;
  isDisabled: boolean;
  onFailure: (error: unknown) => void;
}

/** Each of them signs in, or creates an account. */
export function ProviderButtons({ inviteCode, isDisabled, onFailure }: Props) {
  const { t } = useTranslation();
  const host = useHost();
  // This return follows the hooks, so that they run in the same order on each render.
  if (!canSignInWithProvider(host)) return null;
  return (
    <div className="mt-4 flex flex-col gap-2">
      <p className="mb-2 flex items-center gap-3 text-ds-ink-muted-default text-ds-text-meta before:h-px before:flex-1 before:bg-ds-hairline-subtle-default after:h-px after:flex-1 after:bg-ds-hairline-subtle-default">
        {t('layout.or')}
      </p>
      {PROVIDERS.map(([provider, label]) => (
        <Button
          key={provider}
          variant="outline"
          size="xl"
          disabled={isDisabled}
          className="w-full justify-center"
          onClick={() => startProviderSignIn(host, provider, inviteCode).catch(onFailure)}
        >
          {t(label)}
        </Button>
      ))}
    </div>
  );
}
