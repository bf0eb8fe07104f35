/*
 * Draws a form from a schema and keeps its values in the caller's config. On mount it fills in
 * missing defaults, and from then on it reports the current faults to the caller whenever the
 * values or the saved credentials change. Fields are shown in up to three sections, and they share
 * one useConfigForm for credentials and options. What a field displays as wrong is narrower than
 * what the caller is told, because untouched fields stay unmarked.
 */
import { CircleCheck } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TriggerConfigProperty, TriggerConfigSchema } from '#api/automations.ts';
import { InfoHint } from '#page/kit/components/info-hint.tsx';
import {
  type ConfigFault,
  findConfigFault,
  findConfigFaults,
  sectionsOf,
  withDefaults,
} from './config-checks.ts';
import { ConfigField } from './config-field.tsx';
import { useConfigForm } from './use-config-form.ts';

type Config = Record<string, unknown>;

interface TriggerConfigFormProps {
  schema: TriggerConfigSchema;
  value: Config;
  /**
   * Takes a function from the latest config to the next one, so changes made before a new render
   * build on each other. It must keep its identity between renders, or the effect for the defaults
   * runs again.
   */
  onChange: (change: (config: Config) => Config) => void;
  disabled: boolean;
  showSectionTitles?: boolean;
  /** Called with everything that keeps the form from being saved. */
  onFaults?: (faults: ConfigFault[]) => void;
}

/** The settings of an automation's app, as the cloud describes them. */
export function TriggerConfigForm({
  schema,
  value,
  onChange,
  disabled,
  showSectionTitles = true,
  onFaults,
}: TriggerConfigFormProps) {
  const { t } = useTranslation();
  const form = useConfigForm(schema);
  const { saved, hasCredentials } = form;
  const sections = useMemo(() => sectionsOf(schema), [schema]);
  /** Fields are only marked as wrong once the user has left them. */
  const [touched, setTouched] = useState<ReadonlySet<string>>(new Set());

  // Relies on withDefaults returning the same record when nothing is missing, which lets the
  // caller skip the update.
  useEffect(() => onChange((config) => withDefaults(config, schema)), [schema, onChange]);
  useEffect(() => {
    // Reports untouched and hidden fields too, and an empty list once nothing is wrong, which
    // clears earlier faults. The saved map is memoized, so this doesn't run after an unrelated
    // render.
    onFaults?.(findConfigFaults(schema, value, new Set(saved.keys())));
  }, [schema, value, saved, onFaults]);

  // Binds each field to its name. An edit replaces one key of the config, and leaving a field adds
  // its name to a copy of the touched set, because React wouldn't notice a change inside the old
  // one. The check function judges a text that isn't in the config yet, as credentials need.
  const showFields = (fields: [string, TriggerConfigProperty][]) =>
    fields.map(([name, property]) => (
      <ConfigField
        key={name}
        name={name}
        property={property}
        disabled={disabled}
        form={form}
        value={value[name]}
        isRequired={schema.required?.includes(name) ?? false}
        fault={touched.has(name) ? findConfigFault(schema, name, value[name]) : null}
        check={(text) => findConfigFault(schema, name, text)}
        onChange={(changed) => onChange((config) => ({ ...config, [name]: changed }))}
        onTouch={() => setTouched((now) => new Set(now).add(name))}
      />
    ));

  return (
    <div className="flex flex-col gap-ds-16">
      {sections.credentials.length > 0 && (
        <Section
          title={showSectionTitles && t('triggers.dynamic.credentials')}
          hint={t('triggers.dynamic.credentials-notice')}
        >
          {showFields(sections.credentials)}
          {hasCredentials && (
            <p className="flex items-center gap-ds-6 text-ds-status-completed-text text-ds-text-meta">
              <CircleCheck aria-hidden className="size-icon-md" />
              {t('triggers.dynamic.credentials-saved')}
            </p>
          )}
        </Section>
      )}
      {sections.configuration.length > 0 && (
        <Section
          title={showSectionTitles && t('triggers.dynamic.configuration')}
          isSetOff={showSectionTitles}
        >
          {showFields(sections.configuration)}
        </Section>
      )}
      {sections.behavior.length > 0 && (
        <Section title={showSectionTitles && t('triggers.dynamic.behavior-settings')} isSetOff>
          {showFields(sections.behavior)}
        </Section>
      )}
    </div>
  );
}

interface SectionProps {
  /**
   * When false, the heading is left out, and the hint with it.
   */
  title: string | false;
  hint?: string;
  /** Separated by a line. */
  isSetOff?: boolean;
  children: ReactNode;
}

/**
 * The configuration section gets its line only along with titles, while the behavior section has
 * it in both cases.
 */
function Section({ title, hint, isSetOff = false, children }: SectionProps) {
  return (
    <section
      className={`flex flex-col gap-ds-12 ${isSetOff ? 'border-ds-hairline-subtle-default border-t pt-ds-16' : ''}`}
    >
      {title && (
        <h3 className="flex items-center gap-1 font-semibold text-ds-text-base">
          {title}
          {hint && <InfoHint text={hint} />}
        </h3>
      )}
      {children}
    </section>
  );
}
