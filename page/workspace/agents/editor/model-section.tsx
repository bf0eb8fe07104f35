/*
 * Shows a switch for a worker's own model and, while it is on, one field for the platform and one
 * for the model. It keeps no state: values come in through the props, and each choice goes out
 * through `onChange` as a partial form.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { MODEL_PLATFORMS, type ModelOption, type ModelPlatform } from './use-model-options.ts';
import type { WorkerForm } from './worker-form.ts';

/**
 * Translation keys. Each of `MODEL_PLATFORMS` needs an entry, as the platform field looks its
 * label up here.
 */
const PLATFORM_NAMES = {
  quelix: 'setting.quelix-cloud',
  custom: 'setting.custom-model',
  local: 'setting.local-model',
} as const;

interface Props {
  isOn: boolean;
  /**
   * `option` is missing while no model is chosen on this platform; the model field then has no
   * selection.
   */
  shown: { platform: ModelPlatform; option?: ModelOption };
  options: ModelOption[];
  /**
   * `model` is sent whole, not merged. Flipping the switch either way goes back to 'quelix'
   * without a value. Another platform also drops the value, and choosing a model repeats the
   * platform beside it.
   */
  onChange(change: Partial<WorkerForm>): void;
}

/** Lets a worker have a model of its own. */
export function ModelSection({ isOn, shown, options, onChange }: Props) {
  const { t } = useTranslation();
  const switchId = useId();
  const { platform, option } = shown;
  return (
    <div className="flex flex-col gap-ds-12">
      <div className="flex items-center justify-between gap-ds-12">
        <label htmlFor={switchId} className="font-bold text-ds-text-meta">
          {t('workforce.use-custom-model')}
        </label>
        <Switch
          id={switchId}
          size="sm"
          checked={isOn}
          onCheckedChange={(hasOwnModel) =>
            onChange({ hasOwnModel, model: { platform: 'quelix' } })
          }
        />
      </div>
      {isOn && (
        <div className="grid grid-cols-2 gap-ds-12">
          <ChoiceField
            title={t('workforce.model-platform')}
            wrapperClassName="w-full"
            placeholder={t('workforce.select-platform')}
            value={platform}
            options={MODEL_PLATFORMS.map((id) => ({ id, label: t(PLATFORM_NAMES[id]) }))}
            onChange={(chosen) => onChange({ model: { platform: chosen } })}
          />
          <ChoiceField
            title={t('workforce.model-type')}
            wrapperClassName="w-full min-w-0"
            placeholder={t('setting.select-default-model')}
            emptyText={t('layout.no-results')}
            value={option?.value ?? ''}
            options={options.map(({ value, label }) => ({ id: value, label }))}
            onChange={(value) => onChange({ model: { platform, value } })}
          />
        </div>
      )}
    </div>
  );
}
