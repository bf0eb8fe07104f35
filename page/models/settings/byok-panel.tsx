/*
 * Draws the settings of one provider that needs the user's own key: key, host, model, extra
 * parameters and the fields that the entry itself asks for. The stored record gives the form its
 * first values, and useProviderForm then holds the values, the errors and the running step. Each
 * field reports its edits through change, and save hands the form to the settings store by way of
 * submit. ListedModels replaces the plain model field for entries with a modelsEndpoint.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
} from '#page/kit/components/accordion.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { BEDROCK_CONVERSE_ID, type CloudProviderEntry } from '../catalogue/providers.ts';
import { makeDefault, useIsDefault } from '../default-model.ts';
import { FormButtons } from '../form-buttons.tsx';
import { useProviderModels } from './model-lists.ts';
import { useModelSettings } from './model-settings.ts';
import { PanelHeader } from './panel-header.tsx';
import { readProviderForm } from './provider-form.ts';
import { ProviderModelSelect } from './provider-model-select.tsx';
import { useProviderForm } from './use-provider-form.ts';

/**
 * Names the accordion's one item, which is open while the accordion's value equals this.
 */
const PARAMETERS = 'parameters';

interface Props {
  entry: CloudProviderEntry;
  /**
   * Undefined when nothing is stored for the entry: the header then shows it as not configured,
   * and choosing it as the default does nothing.
   */
  record: ModelProvider | undefined;
}

/** A provider that the user brings a key of their own for. */
export function ByokPanel({ entry, record }: Props) {
  const { t } = useTranslation();
  const { id, name, websiteUrl, externalConfig = [] } = entry;
  // step is undefined while nothing runs, which leaves the header usable. 'trial' and 'storage'
  // both show as saving, 'reset' as resetting.
  const { panel, form, errors, step, change, submit } = useProviderForm(
    id,
    readProviderForm(entry, record),
  );
  const isDefault = useIsDefault(record);
  const saveCloud = useModelSettings((state) => state.saveCloudProvider);
  const cancel = useModelSettings((state) => state.cancelSaving);
  const reset = useModelSettings((state) => state.resetCloudProvider);
  // The part that the user opened or closed. An error in the parameters overrides it below, so
  // that the message can't be hidden while it stands.
  const [openPart, setOpenPart] = useState('');
  // Enter in a field and the save button both end here. The form is the one of the current render,
  // so what is on the screen is what gets saved.
  const save = () => void submit(() => saveCloud(entry, form));
  // Cancelling is offered during 'trial' alone: in 'storage' onCancel is undefined, and
  // FormButtons drops its row although isSaving is still true.
  return (
    <div ref={panel} className="flex flex-col gap-ds-16 p-ds-16">
      <div className="flex flex-col gap-1">
        <PanelHeader
          name={name}
          isDefault={isDefault}
          isConfigured={record !== undefined}
          disabled={step !== undefined}
          onChoose={() => record && void makeDefault(record)}
        />
        <p className="text-ds-ink-muted-default text-ds-text-meta">
          {id === BEDROCK_CONVERSE_ID
            ? t('setting.aws-bedrock-converse-description')
            : t('setting.provider-configuration-description', { provider: name })}{' '}
          {websiteUrl && (
            <a href={websiteUrl} target="_blank" rel="noopener noreferrer" className="underline">
              {t('setting.visit-provider', { provider: name })}
            </a>
          )}
        </p>
      </div>
      <SecretInput
        title={t('setting.api-key-setting')}
        placeholder={t('setting.enter-provider-api-key', { provider: name })}
        value={form.apiKey}
        onChange={(event) => change({ apiKey: event.target.value })}
        {...errorOf(errors.apiKey)}
        onEnter={save}
      />
      <Input
        title={t('setting.api-host-setting')}
        placeholder={t('setting.enter-provider-api-host', { provider: name })}
        value={form.apiHost}
        onChange={(event) => change({ apiHost: event.target.value })}
        {...errorOf(errors.apiHost)}
        spellCheck={false}
        onEnter={save}
      />
      {entry.modelsEndpoint ? (
        <ListedModels entry={entry} form={form} error={errors.model_type} change={change} />
      ) : (
        <Input
          title={t('setting.model-type-setting')}
          placeholder={t('setting.enter-provider-model-type', { provider: name })}
          value={form.model_type}
          onChange={(event) => change({ model_type: event.target.value })}
          {...errorOf(errors.model_type)}
          spellCheck={false}
          onEnter={save}
        />
      )}
      <Accordion value={errors.modelConfigJson ? PARAMETERS : openPart} onValueChange={setOpenPart}>
        <AccordionItem value={PARAMETERS}>
          <AccordionTrigger>{t('setting.model-parameters-setting')}</AccordionTrigger>
          <AccordionContent className="px-px pt-px">
            <Textarea
              variant="enhanced"
              aria-label={t('setting.model-parameters-setting')}
              placeholder={t('setting.model-parameters-placeholder')}
              rows={5}
              spellCheck={false}
              className="font-mono"
              value={form.modelConfigJson}
              onChange={(event) => {
                // An error may have opened it, and goes with the first letter.
                setOpenPart(PARAMETERS);
                // Say the item was closed when a save found an error in it: the error forces it
                // open, and this edit ends the error. Without the call above, the item would then
                // close while the user types.
                change({ modelConfigJson: event.target.value });
              }}
              {...errorOf(errors.modelConfigJson)}
            />
          </AccordionContent>
        </AccordionItem>
      </Accordion>
      {externalConfig.map(({ key, label, secret }) => {
        // The name needs its capital, because JSX takes a lower-case one for an HTML tag.
        const Field = secret ? SecretInput : Input;
        // A key that the form doesn't hold shows as empty text, since an undefined value would
        // make the input uncontrolled. An edit hands over its own key and not the whole
        // externalConfig.
        return (
          <Field
            key={key}
            title={t(label)}
            placeholder={t('connectors.enter-field', { field: t(label) })}
            value={form.externalConfig[key] ?? ''}
            onChange={(event) => change({ externalConfig: { [key]: event.target.value } })}
            spellCheck={false}
            onEnter={save}
          />
        );
      })}
      <FormButtons
        isSaving={step === 'trial' || step === 'storage'}
        isResetting={step === 'reset'}
        onCancel={step === 'trial' ? () => cancel(id) : undefined}
        onReset={() => void reset(entry, record)}
        onSave={save}
      />
    </div>
  );
}

/**
 * Taken from the hook's result, so that the types here follow any change made there.
 */
type FormParts = Pick<ReturnType<typeof useProviderForm>, 'form' | 'change'>;

/**
 * A component of its own because it calls a hook: the panel can render it for some entries only,
 * while a hook can't be called conditionally.
 */
function ListedModels({
  entry,
  form,
  change,
  error,
}: FormParts & { entry: CloudProviderEntry; error?: string }) {
  // An empty host field means the provider's usual address, and anything typed there wins over it.
  const apiHost = form.apiHost || entry.apiHost;
  // Uses the values in the form and not those of the record, so a key can be tried on the list
  // before it is saved.
  const list = useProviderModels(entry, { apiHost, apiKey: form.apiKey });
  // There is room for one error, and a failure to load the list goes before the form's own.
  // Without a key the choice is disabled.
  return (
    <ProviderModelSelect
      providerName={entry.name}
      value={form.model_type}
      onChange={(model_type) => change({ model_type })}
      groups={list.groups}
      loading={list.loading}
      error={list.error ?? error}
      disabled={!form.apiKey}
      onRefresh={list.refresh}
    />
  );
}

/**
 * Made for spreading into a field: the text 'Missing' gives state 'error' with the note 'Missing',
 * while no text adds no properties at all.
 */
function errorOf(text: string | undefined) {
  return text ? ({ state: 'error', note: text } as const) : {};
}
