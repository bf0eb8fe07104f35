/*
 * Lets the user of the desktop application set a proxy, which takes effect after a restart. The
 * row moves through four steps: it loads the stored value, is edited, saves, and then offers the
 * restart. One button serves all of them, and its text and action follow the step. Any typing
 * leads back to editing, so that the button offers to save again.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { DesktopApi } from '#bridge/contract.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { SettingsRow } from '#page/kit/components/settings-layout.tsx';
import { toast } from '#page/kit/components/toaster.tsx';

const PROXY_KEY = 'HTTP_PROXY';
const PROXY_SCHEMES = ['http:', 'https:', 'socks5:', 'socks4:'];

/**
 * The field is disabled only in 'loading'. During 'saving' it stays open, so a save can end when
 * the step is already 'editing' again.
 */
type Step = 'loading' | 'editing' | 'saving' | 'saved';

/** The proxy for all requests to the outside. It is read when the application starts. */
export function ProxyRow({ host }: { host: DesktopApi }) {
  const { t } = useTranslation();
  const email = useAuthStore((session) => session.email);
  const [text, setText] = useState('');
  const [step, setStep] = useState<Step>('loading');
  const isSaved = step === 'saved';

  useEffect(() => {
    // A failed read counts as having no proxy: the text stays empty and editing is opened all the
    // same. Until then the field is disabled, so the stored value can't overwrite anything typed.
    host
      .readGlobalEnv(PROXY_KEY)
      .then(({ value }) => setText(value ?? ''))
      .catch(() => console.log('No proxy configured'))
      .finally(() => setStep('editing'));
  }, [host]);

  async function save(): Promise<void> {
    // Empty text is a valid input: it skips the address checks and removes the entry instead of
    // writing one.
    const value = text.trim();
    if (!email) return void toast.error(t('setting.proxy-save-failed'));
    if (value && !isProxyAddress(value)) return void toast.error(t('setting.proxy-invalid-url'));
    // Must come after the address check, because hasPath parses the text and would throw if it
    // weren't an address.
    if (value && hasPath(value)) return void toast.error(t('setting.proxy-is-script'));
    setStep('saving');
    try {
      const { success } = value
        ? await host.envWrite(email, { key: PROXY_KEY, value })
        : await host.envRemove(email, PROXY_KEY);
      // A refusal is reported in the result, not as an exception. Throwing takes it to the same
      // handling as a failed call.
      if (!success) throw new Error('The proxy was not saved');
      toast.success(t('setting.proxy-saved-restart-required'));
      // The user may have gone on typing.
      setStep((current) => (current === 'saving' ? 'saved' : current));
    } catch (error) {
      console.error('Failed to save proxy:', error);
      toast.error(t('setting.proxy-save-failed'));
      setStep('editing');
    }
  }

  // While loading or saving this does nothing. The field's Enter key doesn't come here once the
  // proxy is saved, so only a click on the button restarts the application.
  function submit(): void {
    if (isSaved) void host.restartApp();
    else if (step === 'editing') void save();
  }

  return (
    <SettingsRow
      title={t('setting.network-proxy')}
      description={t('setting.network-proxy-description')}
      actionClassName="w-[280px]"
      action={
        <Input
          variant="secondary"
          dir="ltr"
          inputMode="url"
          spellCheck={false}
          aria-label={t('setting.network-proxy')}
          placeholder={t('setting.proxy-placeholder')}
          note={isSaved ? t('setting.proxy-restart-hint') : undefined}
          disabled={step === 'loading'}
          value={text}
          onChange={(event) => {
            setText(event.target.value);
            // Also leaves 'saved', so the restart isn't offered for text that hasn't been stored.
            setStep('editing');
          }}
          onEnter={() => !isSaved && submit()}
          trailingButton={
            <Button
              size="xs"
              variant={isSaved ? 'outline' : 'primary'}
              disabled={step === 'loading'}
              isBusy={step === 'saving'}
              onClick={submit}
            >
              {t(BUTTON_TEXTS[step])}
            </Button>
          }
        />
      }
    />
  );
}

const BUTTON_TEXTS = {
  loading: 'setting.loading',
  editing: 'setting.save',
  saving: 'setting.saving',
  saved: 'setting.restart-to-apply',
} as const;

function isProxyAddress(text: string): boolean {
  // Parsing alone isn't enough: "localhost:8080" parses too, with "localhost:" as its scheme, and
  // is refused by the list.
  return URL.canParse(text) && PROXY_SCHEMES.includes(new URL(text).protocol);
}

/** Companies often announce the address of a script that names the proxy. */
function hasPath(address: string): boolean {
  // An address without a path has the pathname "/" with http and "" with socks5, so both are
  // accepted. One such as "/proxy.pac" counts as a path.
  return !['', '/'].includes(new URL(address).pathname);
}
