/*
 * Offers all models and providers in three submenus and names the current default on its button.
 * The auth store's modelType says which kind is in use: the cloud, the subscription or a record of
 * the user's own, where the record with prefer counts. Choosing an entry that is set up changes
 * the default at once, while a provider or server without a record, or an unconnected
 * subscription, opens its settings panel instead. The parent supplies the records, and the cloud's
 * models come from their store.
 */
import { ChevronDown, LoaderCircle } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import {
  getCloudModelStore,
  isUsableModel,
  useCloudModelStore,
} from '#page/run-engine/models/index.ts';
import { LOCAL_MODEL_PLATFORMS } from '../catalogue/local-platforms.ts';
import { CLOUD_MODEL_PROVIDERS, isSubscription } from '../catalogue/providers.ts';
import { CategoryIcon, type ModelCategory } from '../category-icon.tsx';
import { isOwnModel, makeCloudDefault, makeDefault } from '../default-model.ts';
import { ModelPickerMenuItem } from '../model-picker-menu-item.tsx';
import { entryIdOf, findProvider, isLocal, modelTypeOf } from '../provider-records.ts';
import { useModelSettings } from './model-settings.ts';

interface Props {
  providers: readonly ModelProvider[];
  /**
   * Disables the button, since a label made from records that aren't there yet could mislead.
   */
  isLoading: boolean;
  isSubscribed: boolean;
}

/** Chooses what new sessions use. An entry that isn't set up yet leads to its panel. */
export function DefaultModelMenu({ providers, isLoading, isSubscribed }: Props) {
  const { t } = useTranslation();
  const modelType = useAuthStore((state) => state.modelType);
  const setModelType = useAuthStore((state) => state.setModelType);
  const cloudModelId = useAuthStore((state) => state.cloud_model_type);
  const cloudModels = useCloudModelStore((state) => state.models);
  // Marks the selected row in place of the stored id, so the mark follows the model that the store
  // settles on.
  const effectiveId = useCloudModelStore((state) => state.getEffectiveModelId(cloudModelId));
  const showPanel = useModelSettings((state) => state.openPanel);
  // Carries a fact from the item's click to the closing of the menu. It is a ref because nothing
  // drawn depends on it.
  const hasShownPanel = useRef(false);
  const label = useDefaultLabel(providers);

  // Items must open panels through this and not through showPanel, or the closing menu would take
  // the focus back.
  function openPanel(id: string): void {
    hasShownPanel.current = true;
    showPanel(id);
  }
  // Makes the row of a provider or server that has a record once it is set up. prefer isn't enough
  // to mark it as selected, as a record can still carry it while modelType names the cloud or the
  // subscription.
  const entryItem = ({ id, name }: { id: string; name: string }) => {
    const record = findProvider(providers, id);
    return (
      <ModelPickerMenuItem
        key={id}
        configured={record !== undefined}
        selected={isOwnModel(modelType) && record?.prefer === true}
        statusLabel={t(record ? 'setting.configured' : 'setting.not-configured')}
        label={name}
        onSelect={() => (record ? void makeDefault(record) : openPanel(id))}
      />
    );
  };
  // Each opening asks for the cloud's models again, and until the answer comes the rows show what
  // the store already holds.
  return (
    <DropdownMenu onOpenChange={(open) => open && void getCloudModelStore().fetchCloudModels()}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="secondary"
          className="max-w-[min(20rem,100%)] shrink-0"
          disabled={isLoading}
          aria-busy={isLoading}
        >
          <span className="truncate">{label}</span>
          {isLoading ? (
            <LoaderCircle aria-hidden className="animate-spin" />
          ) : (
            <ChevronDown aria-hidden />
          )}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="min-w-56"
        onCloseAutoFocus={(event) => {
          // The panel has the focus now.
          if (hasShownPanel.current) event.preventDefault();
          // Cleared for the next closing, which should hand the focus back to the button if no
          // panel was opened.
          hasShownPanel.current = false;
        }}
      >
        <Category category="cloud" label={t('setting.quelix-cloud')}>
          {cloudModels.map((model) => (
            <ModelPickerMenuItem
              key={model.id}
              configured={isUsableModel(model)}
              selected={modelType === 'cloud' && model.id === effectiveId}
              statusLabel={t(
                isUsableModel(model) ? 'setting.configured' : 'setting.not-configured',
              )}
              label={model.display_name}
              onSelect={() => makeCloudDefault(model.id)}
            />
          ))}
        </Category>
        <Category category="custom" label={t('setting.custom-model')}>
          {CLOUD_MODEL_PROVIDERS.map((entry) =>
            isSubscription(entry) ? (
              <ModelPickerMenuItem
                key={entry.id}
                configured={isSubscribed}
                selected={modelType === 'codex_subscription'}
                statusLabel={t(isSubscribed ? 'setting.configured' : 'setting.not-configured')}
                label={entry.name}
                onSelect={() =>
                  isSubscribed ? setModelType('codex_subscription') : openPanel(entry.id)
                }
              />
            ) : (
              entryItem(entry)
            ),
          )}
        </Category>
        <Category category="local" label={t('setting.local-model')}>
          {LOCAL_MODEL_PLATFORMS.map(entryItem)}
        </Category>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface CategoryProps {
  label: string;
  category: ModelCategory;
  children: ReactNode;
}

/**
 * One submenu, which scrolls when its rows don't fit, as a catalogue can be long.
 */
function Category({ label, category, children }: CategoryProps) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <CategoryIcon category={category} />
        {label}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent aria-label={label} className="max-h-80 overflow-y-auto">
        {children}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}

/**
 * Names the current default as category, name and model. modelType decides first, and the records
 * matter only when it is neither the cloud nor the subscription.
 */
function useDefaultLabel(providers: readonly ModelProvider[]): string {
  const { t } = useTranslation();
  const modelType = useAuthStore((state) => state.modelType);
  const cloudModelId = useAuthStore((state) => state.cloud_model_type);
  const codexModel = useAuthStore((state) => state.codex_model_type);
  const cloudModel = useCloudModelStore((state) => state.getModelDisplayName(cloudModelId));
  // join('Local', 'Ollama', 'm1') gives 'Local / Ollama (m1)', and without a model the parentheses
  // go too.
  const join = (category: string, name: string, model = '') =>
    `${category} / ${name}${model && ` (${model})`}`;

  if (modelType === 'cloud') return join(t('setting.quelix-cloud'), cloudModel);
  if (modelType === 'codex_subscription') {
    // The name comes from the catalogue's subscription entry, with the bare modelType as a
    // fallback.
    const name = CLOUD_MODEL_PROVIDERS.find(isSubscription)?.name;
    return join(t('setting.custom-model'), name ?? modelType, codexModel);
  }
  const preferred = providers.find(({ prefer }) => prefer);
  // Also the case while the list of records is empty.
  if (!preferred) return t('setting.select-default-model');
  const category = t(isLocal(preferred) ? 'setting.local-model' : 'setting.custom-model');
  // Both catalogues are searched, because the record may belong to either.
  const entries = [...CLOUD_MODEL_PROVIDERS, ...LOCAL_MODEL_PLATFORMS];
  // A local record may name its platform apart from provider_name, so the id has to come from
  // entryIdOf.
  const entryId = entryIdOf(preferred);
  // A record whose entry isn't in the catalogue shows its id instead of a name.
  const name = entries.find(({ id }) => id === entryId)?.name ?? entryId;
  return join(category, name, modelTypeOf(preferred));
}
