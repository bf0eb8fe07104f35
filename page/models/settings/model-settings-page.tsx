/*
 * Sets up the settings store for as long as the page is open and lays out what works on it: the
 * default model's menu, the list of providers and the panel of the one that is active. The
 * provider records are loaded in `ModelSettings` and passed down, while the active panel's id
 * comes from the store. `Panel` turns that id into the right form and moves the focus there when
 * it changes.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';
import { LOCAL_MODEL_PLATFORMS } from '../catalogue/local-platforms.ts';
import { CLOUD_MODEL_PROVIDERS, isSubscription } from '../catalogue/providers.ts';
import { useCodexStatus } from '../codex-subscription.ts';
import { useLatestCloudModels } from '../latest-cloud-models.ts';
import { findProvider, useModelProviders } from '../provider-records.ts';
import { ByokPanel } from './byok-panel.tsx';
import { CloudPanel } from './cloud-panel.tsx';
import { CodexPanel, useSignInFailures } from './codex-panel.tsx';
import { ConfigCard } from './config-card.tsx';
import { DefaultModelMenu } from './default-model-menu.tsx';
import { LocalPanel } from './local-panel.tsx';
import { ModelSettingsContext, openModelSettings, useModelSettings } from './model-settings.ts';
import { ProviderSidebar } from './provider-sidebar.tsx';

/** Where the user sets up models, and chooses the one for new sessions. */
export default function ModelSettingsPage() {
  // Passed as an initializer, so the store is opened on mount and not on each render. Opening
  // isn't a plain read: it uses up a request to start at a certain panel.
  const [settings] = useState(openModelSettings);
  // A trial that is still running outlives this: the store opened on the next visit shows it
  // again.
  useEffect(() => () => settings.getState().dispose(), [settings]);
  useLatestCloudModels();
  return (
    <ModelSettingsContext value={settings}>
      <ModelSettings />
    </ModelSettingsContext>
  );
}

function ModelSettings() {
  const { t } = useTranslation();
  // A failed load doesn't replace the page: the message appears above the menu and the panels,
  // which go on with what `providers` holds.
  const { providers, isPending, isFetching, error, retry } = useModelProviders();
  const { connected: isSubscribed } = useCodexStatus();
  // Called here and not in `CodexPanel`, which is mounted only while it is the active one.
  useSignInFailures();
  return (
    <SettingsSectionPage>
      {error && (
        <LoadFailure
          text={reasonOf(error, t('setting.failed-to-load-model-providers'))}
          isRetrying={isFetching}
          onRetry={retry}
        />
      )}
      <SettingsSection
        title={t('setting.models-default-setting-title')}
        variant="horizontal"
        boxClassName="flex-wrap items-center gap-ds-16"
      >
        <p className="min-w-0 flex-1 basis-64 text-ds-ink-muted-default text-ds-text-base">
          {t('setting.models-default-setting-description')}
        </p>
        <DefaultModelMenu providers={providers} isSubscribed={isSubscribed} isLoading={isPending} />
      </SettingsSection>
      <SettingsSection
        title={t('setting.models-configuration')}
        variant="horizontal"
        boxClassName="flex-wrap items-start gap-ds-16"
      >
        <div className="shrink-0 grow basis-52">
          <ProviderSidebar providers={providers} isSubscribed={isSubscribed} />
        </div>
        <div className="sticky top-ds-16 min-w-0 grow-999 basis-72">
          <Panel providers={providers} />
        </div>
      </SettingsSection>
    </SettingsSectionPage>
  );
}

/**
 * An id found in neither catalogue, such as 'cloud', shows the cloud panel. The forms are keyed by
 * id, so going from one local platform to another mounts a new form instead of carrying over state
 * such as `isTyping`.
 */
function Panel({ providers }: { providers: readonly ModelProvider[] }) {
  const id = useModelSettings((state) => state.activePanel);
  const cardStatus = useModelSettings((state) => state.cardStatus);
  const entry = CLOUD_MODEL_PROVIDERS.find((one) => one.id === id);
  const platform = LOCAL_MODEL_PLATFORMS.find((one) => one.id === id);
  const record = findProvider(providers, id);
  const element = useRef<HTMLDivElement>(null);
  // Starts with the first id, so opening the page doesn't move the focus; only a later change
  // does.
  const shown = useRef(id);
  useEffect(() => {
    if (shown.current === id) return;
    shown.current = id;
    // Otherwise, keyboard users would have to tab through some thirty entries to reach the panel.
    const panel = element.current;
    // The browser's own scrolling is held back because the next step decides on it. In a window
    // 800 pixels high, a panel whose top is at 500 is scrolled to, and one at 16 stays where it
    // is.
    panel?.focus({ preventScroll: true });
    // In a narrow window, it comes after them.
    if (panel && panel.getBoundingClientRect().top > window.innerHeight / 2) panel.scrollIntoView();
  }, [id]);
  return (
    <ConfigCard ref={element} status={cardStatus}>
      {entry &&
        (isSubscription(entry) ? (
          <CodexPanel entry={entry} />
        ) : (
          <ByokPanel key={id} entry={entry} record={record} />
        ))}
      {platform && <LocalPanel key={id} platform={platform} record={record} />}
      {!entry && !platform && <CloudPanel />}
    </ConfigCard>
  );
}
