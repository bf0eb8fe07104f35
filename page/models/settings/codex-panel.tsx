/*
 * Shows whether the user's subscription is connected, with a button to sign in or disconnect and a
 * field for the model. CodexPanel reads the status through useCodexStatus and the default from the
 * auth store. Its buttons go through useCodexActions, where act sends one request to the host,
 * reloads the status and shows a toast on failure. Apart from the panel, useSignInFailures listens
 * for failures that the host announces by itself. Both ways of failing to sign in get their text
 * from codexErrorMessage.
 */
import { LoaderCircle } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CodexSubscriptionResult } from '#bridge/records.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { CloudProviderEntry } from '../catalogue/providers.ts';
import { reloadCodexStatus, useCodexStatus } from '../codex-subscription.ts';
import { PanelHeader } from './panel-header.tsx';

/** What runs use unless the user names another. */
const USUAL_MODEL = 'gpt-5.5';

/** Lets the agents use the user's own subscription. The host signs in and keeps the tokens. */
export function CodexPanel({ entry: { name } }: { entry: CloudProviderEntry }) {
  const { t } = useTranslation();
  const { connected, account_label, expires_at, last_error_code } = useCodexStatus();
  // Not enough by itself: the header also asks for connected, so a subscription that has gone
  // isn't shown as the default.
  const isDefault = useAuthStore(({ modelType }) => modelType === 'codex_subscription');
  const setModelType = useAuthStore((state) => state.setModelType);
  const model = useAuthStore((state) => state.codex_model_type);
  // Stores the model with each letter, so there is nothing to save. The placeholder shows while
  // the field is empty.
  const setModel = useAuthStore((state) => state.setCodexModelType);
  const { isBusy, signIn, disconnect } = useCodexActions();
  return (
    <div className="flex flex-col gap-ds-16 p-ds-16">
      <div className="flex flex-col gap-1">
        <PanelHeader
          name={name}
          isDefault={connected && isDefault}
          isConfigured={connected}
          disabled={isBusy}
          onChoose={connected ? () => setModelType('codex_subscription') : undefined}
        />
        <p className="text-ds-ink-muted-default text-ds-text-meta">
          {t('setting.provider-configuration-description', { provider: name })}
        </p>
      </div>
      <div className="flex items-center gap-ds-16">
        <div className="min-w-0 flex-1 text-ds-text-base">
          <p dir="auto" className="truncate">
            {connected ? account_label || t('connectors.connected') : t('setting.not-configured')}
          </p>
          {expires_at && (
            <p className="text-ds-ink-muted-default text-ds-text-meta">{expires_at}</p>
          )}
          {!connected && last_error_code && (
            <p className="text-ds-ink-muted-default text-ds-text-meta">{last_error_code}</p>
          )}
        </div>
        {connected ? (
          <Button variant="secondary" tone="error" size="sm" isBusy={isBusy} onClick={disconnect}>
            {t('setting.disconnect')}
          </Button>
        ) : (
          <Button
            variant="primary"
            size="sm"
            aria-label={t('layout.login')}
            isBusy={isBusy}
            onClick={signIn}
          >
            {isBusy ? <LoaderCircle aria-hidden className="animate-spin" /> : t('layout.login')}
          </Button>
        )}
      </div>
      <Input
        title={t('setting.model-type')}
        placeholder={USUAL_MODEL}
        value={model}
        onChange={(event) => setModel(event.target.value)}
        spellCheck={false}
      />
    </div>
  );
}

/**
 * Both actions share one isBusy, so the header and the button wait while either runs.
 */
function useCodexActions() {
  const { desktopApi } = useHost();
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);

  // Resolves to whether the request worked, and turns failures into false, so callers test the
  // answer instead of catching. what goes to the console only, and explain makes the toast's text
  // from the error code.
  async function act(
    what: string,
    request: (email: string) => Promise<CodexSubscriptionResult> | undefined,
    explain: (code: string) => string,
  ): Promise<boolean> {
    // Read at the moment of the click, which gives the account that is signed in then.
    const { email } = getAuthStore();
    if (!email) {
      toast.error(t('setting.login-required'));
      return false;
    }
    setIsBusy(true);
    try {
      const result = await request(email);
      // No result at all, as without a host, is a failure too. The code travels as the error's
      // message to the catch below. If there is none, the message is empty and codexErrorMessage
      // falls back to its general text.
      if (!result?.success) throw new Error(result?.error_code);
      // Awaited before the answer, so isBusy lasts until the new status is in. If this rejects,
      // the action counts as failed.
      await reloadCodexStatus();
      return true;
    } catch (error) {
      console.error(`Failed to ${what}:`, error);
      toast.error(explain((error as Error).message));
      return false;
    } finally {
      // Runs after each return above as well, so the button can't stay busy.
      setIsBusy(false);
    }
  }

  return {
    isBusy,
    signIn() {
      // Checked ahead of act, to tell the user what is missing instead of a general failure.
      if (!desktopApi) return toast.error(t('setting.codex-needs-desktop'));
      const login = (email: string) => desktopApi.codexSubscriptionLogin(email);
      return act('start Codex subscription login', login, codexErrorMessage);
    },
    async disconnect() {
      // Without a host the optional call gives undefined, which act treats as a failure.
      const isDone = await act(
        'disconnect Codex subscription',
        (email) => desktopApi?.codexSubscriptionDisconnect(email),
        () => t('setting.reset-failed'),
      );
      if (!isDone) return;
      // Read after the wait, because the user may have chosen another default in the meantime.
      const { modelType, setModelType } = getAuthStore();
      // The default must not stay on a subscription that is disconnected. Any other choice, such
      // as 'custom', is kept.
      if (modelType === 'codex_subscription') setModelType('cloud');
      toast.success(t('setting.codex-disconnected'));
    },
  };
}

/** The sign-in ends in another program, when the user may be looking at another panel. */
export function useSignInFailures(): void {
  const { desktopIpc } = useHost();
  useEffect(() => {
    // A change without a code passes silently. The function has a name because off needs the very
    // one that on was given.
    const showFailure = (_event: object, change?: { error_code: string }) => {
      if (change?.error_code) toast.error(codexErrorMessage(change.error_code));
    };
    desktopIpc?.on('subscription-auth:codex-status-changed', showFailure);
    return () => desktopIpc?.off('subscription-auth:codex-status-changed', showFailure);
  }, [desktopIpc]);
}

/**
 * The codes that have a text of their own, with its key.
 */
const REASONS = {
  not_set_up: 'setting.codex-not-set-up',
  oauth_callback_port_in_use: 'setting.codex-port-in-use',
  oauth_callback_unavailable: 'setting.codex-callback-unavailable',
  oauth_open_browser_failed: 'setting.codex-open-browser-failed',
  oauth_state_expired: 'setting.codex-state-expired',
  oauth_state_mismatch: 'setting.codex-state-mismatch',
  access_denied: 'setting.codex-access-denied',
} as const;

function codexErrorMessage(code: string): string {
  // Looks at the table's own keys only, as a code like 'toString' would otherwise find an
  // inherited function. 'access_denied' finds its key, and an unknown code gives false and so the
  // general text.
  const known = Object.hasOwn(REASONS, code) && REASONS[code as keyof typeof REASONS];
  return translate(known || 'setting.codex-login-failed');
}
