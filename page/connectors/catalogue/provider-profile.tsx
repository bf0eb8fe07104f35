/*
 * Shows one gateway service and connects it by the way of authentication that the user picks. It
 * starts from the provider as listed and changes to the one that useGatewaySignIn looks up as soon
 * as that is there. The options, fields, button and error text are derived from this provider on
 * each render. Submitting either starts a sign-in, which reports back through a callback, or saves
 * the typed fields directly. Both ways end in the same finish step, which shows a toast and tells
 * the parent.
 */
import { LoaderCircle } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type {
  GatewayAuthField,
  GatewayAuthOption,
  GatewayProvider,
} from '#api/connector-gateway.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import { TranslatedError, translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import { Tabs, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { ActionList } from '../display/action-list.tsx';
import { ConnectorTile } from '../display/connector-icon.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { ConnectorSourceBadge } from '../display/source-badge.tsx';
import { WebsiteLink } from '../display/website-link.tsx';
import { saveGatewayConnection } from '../gateway/gateway-client.ts';
import {
  gatewayActionCount,
  gatewayActionLabel,
  gatewayAuthFields,
  gatewayAuthOptions,
  gatewayAuthTypeLabel,
  gatewayProviderName,
  isGatewayProviderConnected,
  preferredGatewayAuthType,
} from '../gateway/gateway-provider.ts';
import { ProfileFrame } from './profile-frame.tsx';
import { INSTALLATION_NOTICE, useGatewaySignIn } from './use-gateway-sign-in.ts';

interface ProviderProfileProps {
  /** As a list knows it. */
  listed: GatewayProvider;
  /** Nothing can be typed until it is done, because it may leave the form. */
  onInstalled: (service: string) => unknown;
}

/** A service of the gateway, and the form to connect it. */
export function ProviderProfile({ listed, onInstalled }: ProviderProfileProps) {
  const { t } = useTranslation();
  const [isInstalling, setIsInstalling] = useState(false);
  // Kept as it was thrown and put into words only while rendering, by errorText.
  const [failure, setFailure] = useState<unknown>();
  // Undefined until the user picks a tab. Until then the preferred type applies, which may still
  // change when the looked-up provider replaces the listed one.
  const [chosenType, setChosenType] = useState<string>();
  const [values, setValues] = useState<Record<string, string>>({});
  // finish is declared further down, which works because function declarations are hoisted.
  const signingIn = useGatewaySignIn(listed.service, {
    onConnected: finish,
    onTimeout: () =>
      setFailure(new TranslatedError(() => translate('connectors.authorization-pending'))),
  });
  const { isLoading, isWaiting } = signingIn;
  // The listed provider fills the page until the lookup has answered, and remains if it fails.
  const provider = signingIn.provider ?? listed;
  const name = gatewayProviderName(provider);
  const options = gatewayAuthOptions(provider);
  const type = chosenType ?? preferredGatewayAuthType(provider);
  // Undefined if the provider has no option of this type. The hint is then left out.
  const option = options.find((one) => one.type === type);
  const fields = gatewayAuthFields(option, t);
  // Optional fields may stay blank, but a required one needs more than spaces. An option without
  // fields, for which every() yields true, can be submitted at once.
  const isComplete = fields.every(({ key, required }) => !required || values[key]?.trim());
  const error = errorText();
  const { actions = [], homepageUrl } = provider;
  // Counted separately from the actions listed below, and shown only from two upwards.
  const count = gatewayActionCount(provider);

  // Runs after a sign-in as well as after a direct save. It takes the provider as an argument,
  // since the one in the hook's callback may be newer than the one rendered.
  async function finish(connected: GatewayProvider): Promise<void> {
    const installed = t('connectors.installed-toast', { name: gatewayProviderName(connected) });
    toast.success(installed, { id: INSTALLATION_NOTICE });
    await onInstalled(connected.service);
  }

  // Handles all its failures itself, as the frame drops the promise it returns.
  async function install(): Promise<void> {
    if (!type) return;
    setIsInstalling(true);
    setFailure(undefined);
    try {
      // The await matters: without it, the finally block would run before the sign-in had started,
      // and a rejection would bypass the catch. Success isn't reported here, because the
      // connection is only known when the hook calls onConnected.
      if (type === 'oauth2') return await signingIn.signIn(provider);
      // Built from the fields of the chosen option, so each of its keys is sent, with "" for one
      // that was never touched.
      const given = fields.map(({ key }) => [key, values[key] ?? '']);
      await saveGatewayConnection(provider.service, type, Object.fromEntries(given));
      // Inside the try, so a failure of the parent's onInstalled is shown as well, and the fields
      // stay read-only until it is done.
      await finish(provider);
    } catch (thrown) {
      setFailure(thrown);
    } finally {
      setIsInstalling(false);
    }
  }

  // A failure of the user's own attempt comes first. A failed lookup is mentioned only if it left
  // no provider to show and no sign-in is being awaited.
  function errorText(): string | undefined {
    if (failure) return reasonOf(failure, t('connectors.install-failed'));
    // It is looked up again whenever the user returns to the window.
    if (!signingIn.error || signingIn.provider || isWaiting) return undefined;
    return reasonOf(signingIn.error, t('connectors.detail-load-failed'));
  }

  // For a connected service the same form replaces its credentials, so the button then speaks of
  // saving.
  function installLabel(): string {
    if (isInstalling) return t('connectors.installing');
    return t(isGatewayProviderConnected(provider) ? 'connectors.save' : 'connectors.install');
  }

  return (
    <ProfileFrame
      icon={<ConnectorTile source="open" iconUrl={provider.iconUrl} size="profile" />}
      name={name}
      description={provider.description}
      facts={
        <>
          <ConnectorSourceBadge kind="open" />
          {count > 1 && t('connectors.supported-actions-count', { num: count })}
          <WebsiteLink address={homepageUrl} />
        </>
      }
      action={
        <Button
          type="submit"
          disabled={isLoading || isWaiting || !type || !isComplete}
          isBusy={isInstalling}
        >
          {installLabel()}
        </Button>
      }
      install={install}
    >
      {isLoading && <PlaceholderBlocks />}
      {!isLoading && (options.length > 0 || isWaiting || error) && (
        <section aria-label={t('connectors.authentication')} className="flex flex-col gap-ds-12">
          <h2 className="font-semibold text-ds-ink-default-default text-ds-text-base">
            {t('connectors.authentication')}
          </h2>
          {options.length > 1 && (
            <Tabs
              value={type}
              onValueChange={(chosen) => {
                // Options may use the same key for different things, so what was typed for one
                // must not show up in, or be sent with, another. The old failure belonged to the
                // previous option too.
                setChosenType(chosen);
                setValues({});
                setFailure(undefined);
              }}
            >
              <TabsList className="w-fit">
                {options.map((one) => (
                  <TabsTrigger key={one.type} value={one.type}>
                    {gatewayAuthTypeLabel(one.type, t)}
                  </TabsTrigger>
                ))}
              </TabsList>
            </Tabs>
          )}
          {option && <AuthHint option={option} />}
          {fields.map((field) => (
            <AuthField
              key={field.key}
              field={field}
              value={values[field.key] ?? ''}
              readOnly={isInstalling}
              onChange={(value) => setValues({ ...values, [field.key]: value })}
            />
          ))}
          {isWaiting && (
            <p
              role="status"
              className="flex items-center gap-ds-8 text-ds-ink-muted-default text-ds-text-base"
            >
              <LoaderCircle aria-hidden className="size-icon-md animate-spin" />
              {t('connectors.waiting-authorization')}
            </p>
          )}
          {error && <Notice tone="error">{error}</Notice>}
        </section>
      )}
      {!isLoading && actions.length > 0 && (
        <ActionList actions={actions.map((one) => ({ label: gatewayActionLabel(one, t) }))} />
      )}
    </ProfileFrame>
  );
}

/**
 * Explains the options that leave the user little or nothing to type. Other types yield null,
 * since their fields carry their own labels and notes.
 */
function AuthHint({ option }: { option: GatewayAuthOption }) {
  const { t } = useTranslation();
  if (option.type === 'no_auth') return <Notice>{t('connectors.no-auth-desc')}</Notice>;
  if (option.type !== 'oauth2') return null;
  return (
    <Notice>
      <span className="font-semibold">{t('connectors.oauth-title')}</span>
      <span className="text-ds-ink-muted-default">{t('connectors.oauth-desc')}</span>
      {option.scopes && option.scopes.length > 0 && (
        <span className="text-ds-ink-muted-default">
          {t('connectors.oauth-scopes', { scopes: joinList(option.scopes) })}
        </span>
      )}
    </Notice>
  );
}

interface AuthFieldProps {
  /**
   * Its key is the name under which the value is kept in the form and sent to the gateway.
   */
  field: GatewayAuthField;
  value: string;
  readOnly: boolean;
  onChange: (value: string) => void;
}

/**
 * Picks the control that suits the field. It holds no state, so the value always comes from the
 * form, which can clear it when the option changes.
 */
function AuthField({ field, value, readOnly, onChange }: AuthFieldProps) {
  const { key, label, inputType, required, secret, placeholder, description } = field;
  // Shared by the three controls, so that they differ only in their kind. The key serves as title
  // if the label is missing or empty, hence || and not ??.
  const properties = {
    title: label || key,
    note: description,
    required,
    placeholder,
    value,
    readOnly,
  };
  // JSON is edited as plain text over several lines and passed on as the string that was typed,
  // without being parsed here.
  if (inputType === 'textarea' || inputType === 'json') {
    return (
      <Textarea
        {...properties}
        variant="enhanced"
        rows={4}
        onChange={(event) => onChange(event.target.value)}
      />
    );
  }
  // Needs a capital letter, because JSX takes a lowercase name for an HTML element.
  const Field = secret ? SecretInput : Input;
  return <Field {...properties} onChange={(event) => onChange(event.target.value)} />;
}
