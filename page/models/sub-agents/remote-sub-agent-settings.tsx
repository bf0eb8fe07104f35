/*
 * Draws the settings page of the remote sub-agent from a store that lives outside the component.
 * Mounting opens the store and loads it where needed, and unmounting calls its `dispose`, so a
 * save or reset that is still running can be shown again on the next visit. Inputs write each
 * keystroke through `change` and wait for the save button, whereas the switch saves at once
 * through `toggle`. What the store reports as `loading`, `step` and `error` decides which controls
 * are disabled, busy or marked as wrong.
 */
import { LoaderCircle } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { Input } from '#page/kit/components/input.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { saveOrFocusFault } from '#page/kit/focus-first-fault.ts';
import { isRemoteSubAgentReady } from '#page/run-engine/models/index.ts';
import { FormButtons } from '../form-buttons.tsx';
import { ProviderLogo } from '../provider-logo.tsx';
import { StatusDot } from '../status-dot.tsx';
import { isDuration } from './remote-sub-agent.ts';
import { openSubAgentSettings } from './sub-agent-settings.ts';

/** Agents of an outside service, to which the user's own may hand tasks. */
export default function RemoteSubAgentSettings() {
  const { t } = useTranslation();
  // Given as an initializer, so the store is opened on the first render and not on later ones. It
  // may be the store of an earlier visit whose save or reset hasn't ended yet.
  const [store] = useState(openSubAgentSettings);
  // Without a selector this follows the whole state, so each change in the store renders the page
  // again. The actions come from the same object as the values.
  const agent = useStore(store);
  // Encloses the fields and the buttons. The save button hands this element to `saveOrFocusFault`,
  // so a new field belongs inside it.
  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Reads the state once instead of following it, as the effect only needs to know how things
    // stand when the page opens.
    const { loading, load, dispose } = store.getState();
    // A store taken over from an earlier visit may be loaded already. Loading it again would
    // replace the form, and with it whatever the user has typed but not saved.
    if (loading !== 'done') void load();
    // Runs when the page is left. `dispose` doesn't use `this`, so it can be handed over bare.
    return dispose;
  }, [store]);
  const { form, loading, step, error, change } = agent;
  const isLoading = loading === 'busy';
  // True after a failed load as well as during one. The form then holds defaults instead of the
  // stored values, so the fields, the switch and the buttons are all disabled until a load
  // succeeds.
  const isUnknown = loading !== 'done';
  // This error belongs to the two seconds fields. Any other one, be it missing fields or a reason
  // from a service, marks the key, host and agent id instead.
  const areSecondsWrong = error === 'setting.remote-sub-agent-wrong-seconds';
  // Worked out from the form on screen, unsaved changes included, so both dots can change before
  // anything is saved.
  const isReady = isRemoteSubAgentReady(form);
  // Gives the props that the inputs share, to be spread over them.
  const mark = (isWrong: boolean) => ({
    disabled: isUnknown,
    state: isWrong ? ('error' as const) : undefined,
  });
  // The three text fields are marked together, because the error doesn't tell which of them is to
  // blame.
  const field = mark(Boolean(error) && !areSecondsWrong);
  // The error covers both seconds fields, so each value is tested again: with '-5' and '10' only
  // the first is marked. The mark goes as soon as the store clears the error.
  const markSeconds = (seconds: string) => mark(areSecondsWrong && !isDuration(seconds));
  // The promises of the store's actions are dropped with `void`, since the store reports failures
  // itself, through its state or a toast.
  return (
    <SettingsSectionPage>
      {loading === 'failed' && (
        <LoadFailure text={t('setting.load-failed')} onRetry={() => void agent.load()} />
      )}
      <SettingsSection
        title={t('setting.models-configuration')}
        variant="horizontal"
        boxClassName="flex-wrap items-start gap-ds-16"
      >
        <div className="flex shrink-0 grow basis-52 flex-col gap-1">
          <h3 className="px-ds-8 font-semibold text-ds-ink-muted-default text-ds-text-meta">
            {t('setting.agent-provider')}
          </h3>
          <div className="flex h-control-md items-center gap-ds-8 rounded-menu-row bg-ds-neutral-subtle-default px-ds-8 font-medium text-ds-text-base">
            <ProviderLogo entryId="gemini" />
            <span className="min-w-0 flex-1 truncate">{t('setting.gemini-agent')}</span>
            {isLoading ? (
              <LoaderCircle aria-hidden className="size-icon-xs animate-spin" />
            ) : (
              <StatusDot isOn={isReady} />
            )}
          </div>
        </div>
        <div
          ref={panel}
          className="flex min-w-0 grow-999 basis-72 flex-col gap-ds-16 rounded-card bg-ds-neutral-subtle-default p-ds-16"
        >
          <div className="flex flex-col gap-1">
            <div className="flex items-center gap-ds-8">
              <h3 className="min-w-0 truncate font-bold text-ds-text-base">
                {t('setting.gemini-remote-sub-agent')}
              </h3>
              <StatusDot isOn={isReady} />
              <Switch
                aria-label={t('setting.gemini-remote-sub-agent')}
                className="ms-auto"
                checked={form.enabled}
                disabled={isUnknown}
                isBusy={step !== undefined}
                onCheckedChange={(enabled) => void agent.toggle(enabled)}
              />
            </div>
            <p className="text-ds-ink-muted-default text-ds-text-meta">
              {t('setting.remote-sub-agent-description')}
            </p>
            {isLoading && (
              <p role="status" className="text-ds-ink-muted-default text-ds-text-meta">
                {t('setting.loading')}
              </p>
            )}
          </div>
          <SecretInput
            title={t('setting.api-key-setting')}
            placeholder={t('setting.enter-provider-api-key', { provider: 'Gemini' })}
            value={form.apiKey}
            onChange={(event) => change({ apiKey: event.target.value })}
            {...field}
          />
          <Input
            title={t('setting.api-host-setting')}
            placeholder={buildSettings.geminiApiBaseUrl}
            value={form.baseUrl}
            onChange={(event) => change({ baseUrl: event.target.value })}
            spellCheck={false}
            {...field}
          />
          <Input
            title={t('setting.agent-id')}
            value={form.agentName}
            onChange={(event) => change({ agentName: event.target.value })}
            spellCheck={false}
            {...field}
          />
          <div className="flex items-end gap-ds-16">
            <Input
              title={t('setting.max-wall-time-seconds')}
              inputMode="numeric"
              value={form.maxWallTimeSeconds}
              onChange={(event) => change({ maxWallTimeSeconds: event.target.value })}
              {...markSeconds(form.maxWallTimeSeconds)}
            />
            <Input
              title={t('setting.poll-interval-seconds')}
              inputMode="numeric"
              value={form.pollIntervalSeconds}
              onChange={(event) => change({ pollIntervalSeconds: event.target.value })}
              {...markSeconds(form.pollIntervalSeconds)}
            />
          </div>
          {error && (
            <p role="alert" className="wrap-anywhere text-ds-error-text text-ds-text-meta">
              {typeof error === 'string' ? t(error) : error.reason}
            </p>
          )}
          <FormButtons
            isSaving={step === 'save'}
            isResetting={step === 'reset'}
            disabled={isUnknown}
            onReset={() => void agent.reset()}
            onSave={() => void saveOrFocusFault(panel.current, agent.save)}
          />
        </div>
      </SettingsSection>
    </SettingsSectionPage>
  );
}
