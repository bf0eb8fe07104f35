/*
 * Lets the user choose which app starts an automation and then edit that app's settings. The type
 * in the form data decides what is shown: a type with no entry in APPS, such as the schedule,
 * leads to the choice of apps, and one with an entry leads to its settings. Those come from a
 * schema that is loaded for the type and drawn by TriggerConfigForm. Edits travel up as functions
 * on the form data, so the state stays with the caller, and so do the faults that the settings
 * report.
 */
import { Webhook } from 'lucide-react';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { LARK_ICON, SLACK_ICON, TELEGRAM_ICON } from '#page/kit/brand-icons/index.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import type { ConfigFault } from '../config-form/config-checks.ts';
import { TriggerConfigForm } from '../config-form/trigger-config-form.tsx';
import { FoldedSection } from '../folded-section.tsx';
import { useTriggerConfig } from '../trigger-queries.ts';
import { TriggerType, WebhookMethod } from '../trigger-records.ts';
import { defaultTriggerConfig, needsVerification, type TriggerFormData } from './trigger-form.ts';
import { WebhookAddress } from './webhook-address.tsx';

/**
 * A null type marks an app that is listed but can't be chosen yet. The same list supplies the icon
 * and name above the settings.
 */
const APPS = [
  { name: 'Slack', type: TriggerType.Slack, icon: <Logo source={SLACK_ICON} /> },
  {
    name: 'Webhook',
    type: TriggerType.Webhook,
    icon: <Webhook aria-hidden className="size-icon-xl" />,
  },
  { name: 'Lark', type: null, icon: <Logo source={LARK_ICON} /> },
  { name: 'Telegram', type: null, icon: <Logo source={TELEGRAM_ICON} /> },
];

interface AppSettingsProps {
  form: TriggerFormData;
  /**
   * Takes a function of the latest form data, so an edit to the config and one to the method don't
   * overwrite each other.
   */
  onChange: (change: (form: TriggerFormData) => TriggerFormData) => void;
  onFaults: (faults: ConfigFault[]) => void;
  /**
   * Present for an existing automation, whose app can't be changed here. Its webhook address is
   * shown if it has one.
   */
  trigger?: CloudTrigger;
  isSaving: boolean;
}

/** Chooses the service that starts an automation, and the conditions for it. */
export function AppSettings({ form, onChange, onFaults, trigger, isSaving }: AppSettingsProps) {
  const { t } = useTranslation();
  // Undefined for the schedule type, which is how the button for changing the app gets back to the
  // choice.
  const app = APPS.find(({ type }) => type === form.type);
  const choose = (type: TriggerType) => {
    // Faults of the previous app would otherwise linger, since neither the choice of apps nor the
    // webhook settings report new ones.
    onFaults([]);
    // Settings belong to the schema of one app, so they start afresh, while the other form data is
    // kept.
    onChange((now) => ({ ...now, type, config: defaultTriggerConfig() }));
  };
  if (!app) return <AppChoice onChoose={choose} />;
  return (
    <div className="flex flex-col gap-ds-16">
      <div className="flex items-center gap-ds-8 font-semibold text-ds-text-base">
        {app.icon}
        {t('triggers.dynamic.app-configuration', { app: app.name })}
        {!trigger && (
          <Button
            type="button"
            variant="outline"
            size="xs"
            className="ms-auto"
            disabled={isSaving}
            onClick={() => choose(TriggerType.Schedule)}
          >
            {t('triggers.change-app')}
          </Button>
        )}
      </div>
      {trigger?.webhook_url ? (
        <WebhookAddress path={trigger.webhook_url} isUnverified={needsVerification(trigger)} />
      ) : (
        <p className="text-ds-ink-muted-default text-ds-text-meta">
          {t('triggers.webhook-url-after-creation')}
        </p>
      )}
      {form.type === TriggerType.Webhook ? (
        <>
          <MethodSelect
            method={form.webhookMethod}
            onChange={(webhookMethod) => onChange((now) => ({ ...now, webhookMethod }))}
          />
          <FoldedSection title={t('triggers.extra-settings')}>
            <ConfigForm
              form={form}
              onChange={onChange}
              isSaving={isSaving}
              showSectionTitles={false}
            />
          </FoldedSection>
        </>
      ) : (
        <ConfigForm form={form} onChange={onChange} isSaving={isSaving} onFaults={onFaults} />
      )}
    </div>
  );
}

/**
 * Offers the apps as buttons. One without a type is disabled and gets a badge, and the check in
 * its click handler also narrows the type from null for onChoose.
 */
function AppChoice({ onChoose }: { onChoose: (type: TriggerType) => void }) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-bold text-ds-text-meta">{t('triggers.select-app')}</span>
      <div className="grid grid-cols-2 gap-ds-12">
        {APPS.map(({ name, type, icon }) => (
          <button
            key={name}
            type="button"
            disabled={!type}
            onClick={() => type && onChoose(type)}
            className={joinClassNames(
              'flex cursor-pointer items-center gap-ds-12 rounded-card border border-ds-hairline-default-default p-ds-12 text-start font-medium text-ds-text-base transition-colors hover:bg-ds-neutral-default-hover disabled:pointer-events-none disabled:text-ds-ink-muted-default disabled:[&>img]:opacity-60',
              FOCUS_RING_CLASS,
            )}
          >
            {icon}
            {name}
            {!type && (
              <Badge variant="secondary" size="xs" className="ms-auto text-ds-ink-muted-default">
                {t('layout.coming-soon-label')}
              </Badge>
            )}
          </button>
        ))}
      </div>
    </div>
  );
}

/**
 * The alternative text is empty because the app's name stands next to the logo, and a screen
 * reader would otherwise read it twice.
 */
function Logo({ source }: { source: string }) {
  return <img src={source} alt="" className="size-icon-xl shrink-0" />;
}

interface MethodSelectProps {
  method: string;
  onChange: (method: string) => void;
}

function MethodSelect({ method, onChange }: MethodSelectProps) {
  const { t } = useTranslation();
  return (
    <ChoiceField
      title={t('triggers.webhook-method')}
      wrapperClassName="w-full"
      placeholder={t('triggers.select-method')}
      value={method}
      options={Object.values(WebhookMethod).map((id) => ({ id, label: id }))}
      onChange={onChange}
    />
  );
}

/**
 * The faults callback is optional because the webhook's folded settings are shown without one.
 * Their faults still appear at the fields but aren't passed on to the caller.
 */
interface ConfigFormProps
  extends Pick<AppSettingsProps, 'form' | 'onChange' | 'isSaving'>,
    Partial<Pick<AppSettingsProps, 'onFaults'>> {
  showSectionTitles?: boolean;
}

/**
 * Loads the schema for the chosen type and narrows the form data to its config for
 * TriggerConfigForm.
 */
function ConfigForm({ form, onChange, isSaving, ...more }: ConfigFormProps) {
  const { t } = useTranslation();
  const { data: schema, isLoading, isError } = useTriggerConfig(form.type);
  // Memoized because TriggerConfigForm has an effect that depends on it; a new function on each
  // render would run that effect each time. It is as stable as the onChange it is given.
  const changeConfig = useCallback(
    (change: (config: TriggerFormData['config']) => TriggerFormData['config']) =>
      onChange((now) => {
        const config = change(now.config);
        // Hands back the same form object when the config is unchanged, as when withDefaults finds
        // nothing missing. A copy would look like an edit and could cause another render for
        // nothing.
        return config === now.config ? now : { ...now, config };
      }),
    [onChange],
  );
  // Covers loading, a failed request and an answer without a schema. Loading takes precedence over
  // the other two texts.
  if (!schema) {
    const text = isError ? 'failed-to-load-schema' : 'no-config-available';
    return (
      <p role="status" className="text-ds-ink-muted-default text-ds-text-base">
        {t(`triggers.dynamic.${isLoading ? 'loading-config' : text}`)}
      </p>
    );
  }
  // The key remounts the form when the type changes, so the fields touched for one app and unsaved
  // credential texts don't carry over to the next.
  return (
    <TriggerConfigForm
      {...more}
      key={form.type}
      schema={schema}
      value={form.config}
      onChange={changeConfig}
      disabled={isSaving}
    />
  );
}
