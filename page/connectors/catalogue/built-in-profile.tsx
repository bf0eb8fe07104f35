/*
 * Shows the form for the values of one built-in connector and installs it on submit. The outer
 * component waits for the saved entries, and the inner one lays what the user typed over them.
 * Submitting passes the trimmed values to installBuiltInConnector, whose answer decides whether
 * the form reports success and calls onInstalled, or only says that a sign-in has started.
 * Failures appear as a notice below the fields.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ConfigEntry } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';
import {
  type BuiltInConnector,
  isGivenBySignIn,
  isInstalled,
} from '../built-in/built-in-connectors.ts';
import { configEntriesQuery } from '../built-in/config-entries.ts';
import { installBuiltInConnector } from '../built-in/install.ts';
import { ConnectorTile } from '../display/connector-icon.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { ConnectorSourceBadge } from '../display/source-badge.tsx';
import { ProfileFrame } from './profile-frame.tsx';

interface BuiltInProfileProps {
  item: BuiltInConnector;
  /** Called when setting it up begins and ends. */
  onInstalling?: (isInstalling: boolean) => void;
  /** Nothing can be typed until it is done, because it may leave the form. */
  onInstalled: (key: string) => unknown;
}

/** An integration of the agent backend, and the form for its values. */
export function BuiltInProfile(props: BuiltInProfileProps) {
  const email = useAuthStore((state) => state.email);
  // isFetched also turns true after a failed fetch, so the form then opens with empty fields and
  // doesn't stay on placeholders.
  const { data: configs = [], isFetched } = useQuery(configEntriesQuery(email));
  // The form begins with what was saved.
  if (!isFetched) return <PlaceholderBlocks />;
  return <BuiltInForm {...props} configs={configs} />;
}

function BuiltInForm({
  item,
  configs,
  onInstalling,
  onInstalled,
}: BuiltInProfileProps & { configs: ConfigEntry[] }) {
  const { t } = useTranslation();
  const { key, name, desc, env_vars } = item;
  const textOf = (variable: string) =>
    configs.find(({ config_name }) => config_name === variable)?.config_value ?? '';
  /** What was saved may only be known after the user has begun to type. */
  const [typed, setTyped] = useState<Record<string, string>>({});
  // Uses ?? and not ||, so that a field the user has emptied stays empty. With "abc" saved and ""
  // typed, the field shows "", while an untouched one shows "abc".
  const values = Object.fromEntries(
    env_vars.map((variable) => [variable, typed[variable] ?? textOf(variable)]),
  );
  const [isInstalling, setIsInstalling] = useState(false);
  const [error, setError] = useState<string>();
  const getLeavingSignal = useLeavingSignal();

  // Catches what the installation throws, since the frame that calls this doesn't handle a
  // rejection.
  async function install(): Promise<void> {
    setIsInstalling(true);
    onInstalling?.(true);
    setError(undefined);
    // Taken before the first await and handed down, where it ends the polling for a Google
    // Calendar sign-in.
    const signal = getLeavingSignal();
    try {
      // Blank values are dropped after trimming: { A: " x ", B: "  " } becomes { A: "x" }. So
      // emptying a field neither deletes nor overwrites what is stored for it.
      const trimmed = Object.entries(values)
        .map(([variable, value]) => [variable, value.trim()])
        .filter(([, value]) => value);
      // False means that the user still has to sign in on the service's page. onInstalled isn't
      // called then, and the success toast comes later from the sign-in code.
      const isDone = await installBuiltInConnector(item, Object.fromEntries(trimmed), signal);
      if (isDone) {
        toast.success(t('connectors.installed-toast', { name }));
        // Awaited inside the try, so the fields stay read-only until it settles, and its failure
        // is shown like one of the installation.
        await onInstalled(key);
      } else toast(t('connectors.authorization-started'));
    } catch (thrown) {
      // An aborted signal means that the user has left, so the error isn't shown.
      if (!signal.aborted) setError(reasonOf(thrown, t('connectors.install-failed')));
    } finally {
      setIsInstalling(false);
      onInstalling?.(false);
    }
  }

  // Variables that a sign-in provides may stay blank. Without variables, every() yields true, so
  // the button is enabled at once.
  const isComplete = env_vars.every(
    (variable) => values[variable]?.trim() || isGivenBySignIn(key, variable),
  );
  // Judged by the saved entries and not by what is typed, so the label doesn't change while the
  // user types.
  const actionText = t(isInstalled(key, configs) ? 'connectors.save' : 'connectors.install');
  return (
    <ProfileFrame
      icon={<ConnectorTile source="builtin" builtInKey={key} size="profile" />}
      name={name}
      description={desc}
      facts={<ConnectorSourceBadge kind="builtin" />}
      action={
        <Button type="submit" disabled={!isComplete} isBusy={isInstalling}>
          {isInstalling ? t('connectors.installing') : actionText}
        </Button>
      }
      install={install}
    >
      {env_vars.length === 0 && <Notice>{t('connectors.built-in-auth-desc')}</Notice>}
      {env_vars.map((variable) => (
        <SecretInput
          key={variable}
          title={variable}
          placeholder={t('connectors.enter-value', { field: variable })}
          required={!isGivenBySignIn(key, variable)}
          value={values[variable]}
          readOnly={isInstalling}
          onChange={(event) => setTyped({ ...typed, [variable]: event.target.value })}
        />
      ))}
      {error && <Notice tone="error">{error}</Notice>}
    </ProfileFrame>
  );
}
