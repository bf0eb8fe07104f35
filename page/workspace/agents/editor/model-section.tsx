import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '#page/kit/components/select.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { MODEL_PLATFORMS, type ModelOption, type ModelPlatform } from './use-model-options.ts';
import type { WorkerForm } from './worker-form.ts';

const PLATFORM_NAMES = {
  quelix: 'setting.quelix-cloud',
  custom: 'setting.custom-model',
  local: 'setting.local-model',
} as const;

interface Props {
  isOn: boolean;
  shown: { platform: ModelPlatform; option?: ModelOption };
  options: ModelOption[];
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
          <Select
            value={platform}
            onValueChange={(chosen) => onChange({ model: { platform: chosen as ModelPlatform } })}
          >
            <SelectTrigger title={t('workforce.model-platform')} wrapperClassName="w-full">
              <SelectValue placeholder={t('workforce.select-platform')} />
            </SelectTrigger>
            <SelectContent>
              {MODEL_PLATFORMS.map((id) => (
                <SelectItem key={id} value={id}>
                  {t(PLATFORM_NAMES[id])}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
          <Select
            value={option?.value ?? ''}
            onValueChange={(value) => onChange({ model: { platform, value } })}
          >
            <SelectTrigger title={t('workforce.model-type')} wrapperClassName="w-full min-w-0">
              <SelectValue placeholder={t('setting.select-default-model')} />
            </SelectTrigger>
            <SelectContent>
              {options.map(({ value, label }) => (
                <SelectItem key={value} value={value}>
                  {label}
                </SelectItem>
              ))}
              {options.length === 0 && (
                <SelectItem value="none" disabled>
                  {t('layout.no-results')}
                </SelectItem>
              )}
            </SelectContent>
          </Select>
        </div>
      )}
    </div>
  );
}
