/*
 * Draws the form for one local model server: its address, its model, and the buttons to save or
 * reset them. The form starts from the saved record, `useProviderForm` keeps what the user edits,
 * and the settings store's actions carry out saving and resetting under the platform's id. The
 * address in the form also decides which model list is asked for, so typing, leaving the field,
 * saving and resetting all bear on the list. A platform with `models` gets a dropdown; another
 * gets a text field for the model.
 */
import { LoaderCircle, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { LocalModelPlatform } from '../catalogue/local-platforms.ts';
import { makeDefault, useIsDefault } from '../default-model.ts';
import { FormButtons } from '../form-buttons.tsx';
import { useLocalModels } from './model-lists.ts';
import { useModelSettings } from './model-settings.ts';
import { PanelHeader } from './panel-header.tsx';
import { readLocalForm } from './provider-form.ts';
import { useProviderForm } from './use-provider-form.ts';

interface Props {
  platform: LocalModelPlatform;
  /**
   * Undefined while nothing is saved for the platform. The header then shows it as not configured,
   * and choosing it as the default does nothing.
   */
  record: ModelProvider | undefined;
}

/** A model server on the user's own computer. */
export function LocalPanel({ platform, record }: Props) {
  const { t } = useTranslation();
  const { id, name, defaultEndpoint } = platform;
  const saved = readLocalForm(platform, record);
  // `step` names what is under way. The save button is busy through 'trial' and 'storage', but
  // cancelling is offered during 'trial' alone.
  const { panel, form, errors, step, change, submit } = useProviderForm(id, saved);
  const { apiHost, model_type } = form;
  const isDefault = useIsDefault(record);
  const [isTyping, setIsTyping] = useState(false);
  // Each address has its own cached list, and an empty field stands for the platform's default
  // endpoint. While `isTyping` is true the query is off, so half an address isn't asked.
  const list = useLocalModels(platform, apiHost, isTyping);
  const completeEndpoint = useModelSettings((state) => state.completeEndpoint);
  const saveLocal = useModelSettings((state) => state.saveLocalProvider);
  const cancel = useModelSettings((state) => state.cancelSaving);
  const reset = useModelSettings((state) => state.resetLocalProvider);

  async function save() {
    // Enter saves without leaving the field, so `isTyping` may still be true and the query still
    // off. Refreshing asks the server regardless.
    if (await submit(() => saveLocal(platform, form))) list.refresh();
  }
  function refresh() {
    // What was wrong when it was saved would hide why the list can't be loaded.
    if (errors.model_type) change({ model_type });
    list.refresh();
  }
  function leaveEndpoint() {
    setIsTyping(false);
    // Compared by identity: getting the same object back means that nothing was completed. An
    // equal copy would show the toast although the address hadn't changed.
    if (completeEndpoint(id, form) === form) return;
    toast(t('setting.ollama-endpoint-updated'), {
      description: t('setting.ollama-endpoint-updated-description'),
    });
  }
  return (
    <div ref={panel} className="flex flex-col gap-ds-16 p-ds-16">
      <PanelHeader
        name={name}
        isDefault={isDefault}
        isConfigured={record !== undefined}
        disabled={step !== undefined}
        onChoose={() => record && void makeDefault(record)}
      />
      <Input
        title={t('setting.model-endpoint-url')}
        placeholder={defaultEndpoint}
        value={apiHost}
        onChange={(event) => {
          // The new address becomes part of the list's query key, so the typing flag has to be set
          // along with it. Otherwise, each keystroke would start a request.
          change({ apiHost: event.target.value });
          setIsTyping(true);
        }}
        onBlur={leaveEndpoint}
        state={errors.apiHost ? 'error' : 'default'}
        note={errors.apiHost}
        spellCheck={false}
        onEnter={() => void save()}
      />
      {platform.models ? (
        <InstalledModels
          list={list}
          refresh={refresh}
          model={model_type}
          error={errors.model_type}
          onChange={(chosen) => change({ model_type: chosen })}
        />
      ) : (
        <Input
          title={t('setting.model-type')}
          placeholder={t('setting.enter-your-local-model-type')}
          value={model_type}
          onChange={(event) => change({ model_type: event.target.value })}
          state={errors.model_type ? 'error' : 'default'}
          note={errors.model_type}
          spellCheck={false}
          onEnter={() => void save()}
        />
      )}
      <FormButtons
        isSaving={step === 'trial' || step === 'storage'}
        isResetting={step === 'reset'}
        onCancel={step === 'trial' ? () => cancel(id) : undefined}
        onReset={() => void reset(id, record).then(list.refresh)}
        onSave={() => void save()}
      />
    </div>
  );
}

interface InstalledModelsProps {
  list: ReturnType<typeof useLocalModels>;
  refresh(): void;
  model: string;
  error: string | undefined;
  onChange(model: string): void;
}

function InstalledModels({ list, refresh, model, error, onChange }: InstalledModelsProps) {
  const { t } = useTranslation();
  const { models, loading } = list;
  // A chosen model that the server doesn't list is put first, so that the field can still show it.
  // With 'oolong' chosen and ['assam'] installed, the options are 'oolong' and 'assam'; after a
  // failed load, 'oolong' alone.
  const shown = model && !models.includes(model) ? [model, ...models] : models;
  // The form's own error wins over the list's, so a failed load shows only once the former is
  // gone.
  const reason = error ?? list.error;
  // The field is disabled only while there is nothing to choose from: during a later refresh, the
  // models already loaded stay available.
  return (
    <div className="flex items-start gap-ds-8">
      <ChoiceField
        title={t('setting.model-type')}
        state={reason ? 'error' : undefined}
        note={reason}
        disabled={loading && models.length === 0}
        wrapperClassName="min-w-0 flex-1"
        listClassName="max-h-80"
        placeholder={t(loading ? 'setting.loading-models' : 'setting.select-model')}
        emptyText={t(loading ? 'setting.loading-models' : 'setting.no-models-found')}
        value={model}
        options={shown.map((id) => ({ id, label: id }))}
        onChange={onChange}
      />
      <IconButton
        label={t('setting.refresh')}
        variant="secondary"
        size="lg"
        className="mt-[26px] shrink-0"
        isBusy={loading}
        onClick={refresh}
      >
        {loading ? <LoaderCircle className="animate-spin" /> : <RefreshCw />}
      </IconButton>
    </div>
  );
}
