/*
 * Lets the user pick one of the cloud service's models and make the cloud the default. The list
 * comes from the cloud model store, while the choice is read from and written to the auth store at
 * once, with no save button. Nothing here fetches the list.
 */
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { isUsableModel, useCloudModelStore } from '#page/run-engine/models/index.ts';
import { makeCloudDefault } from '../default-model.ts';
import { PanelHeader } from './panel-header.tsx';

/** The models of the cloud service itself. */
export function CloudPanel() {
  const { t } = useTranslation();
  const isDefault = useAuthStore(({ modelType }) => modelType === 'cloud');
  const chosen = useAuthStore((state) => state.cloud_model_type);
  const choose = useAuthStore((state) => state.setCloudModelType);
  const models = useCloudModelStore((state) => state.models);
  // What the model store makes of the stored choice. While it has no answer, the field shows the
  // stored choice itself.
  const effective = useCloudModelStore((state) => state.getEffectiveModelId(chosen));
  // One usable model is enough to count as configured, and an empty list doesn't count.
  return (
    <div className="flex flex-col gap-ds-16 p-ds-16">
      <PanelHeader
        name={t('setting.quelix-cloud')}
        isDefault={isDefault}
        isConfigured={models.some(isUsableModel)}
        onChoose={() => makeCloudDefault()}
      />
      <ChoiceField
        title={t('setting.select-model-type')}
        wrapperClassName="w-full"
        value={effective ?? chosen}
        options={models.map(({ id, display_name }) => ({ id, label: display_name }))}
        onChange={choose}
      />
    </div>
  );
}
