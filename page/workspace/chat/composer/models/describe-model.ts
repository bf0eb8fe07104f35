import type { ModelProvider } from '#api/cloud.ts';
import type { AuthRecord } from '#page/foundation/account/auth-record.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import {
  CLOUD_MODEL_PROVIDERS,
  CODEX_SUBSCRIPTION_ID,
  entryIdOf,
  isLocal,
  isSubscription,
  LOCAL_MODEL_PLATFORMS,
  type ModelCategory,
  modelTypeOf,
} from '#page/models/index.ts';
import type { CloudModelStore } from '#page/run-engine/models/index.ts';
import type { ModelSelection } from '#page/run-engine/projects/index.ts';

export type ModelDefaults = Pick<AuthRecord, 'modelType' | 'cloud_model_type' | 'codex_model_type'>;

/** The subscription comes first, since users who have one want to use it. */
export const CUSTOM_ENTRIES = [...CLOUD_MODEL_PROVIDERS].sort(
  (one, other) => Number(isSubscription(other)) - Number(isSubscription(one)),
);

/** The model that runs will use, as labelled and marked in the menu. */
export interface CurrentModel {
  label: string;
  category?: ModelCategory;
  id?: string;
}

export interface ModelContext {
  /** The session's own choice. */
  selection: ModelSelection | null;
  defaults: ModelDefaults;
  providers: readonly ModelProvider[];
  cloud: Pick<CloudModelStore, 'getModelDisplayName' | 'getEffectiveModelId'>;
}

export function describeCurrentModel(context: ModelContext, t: Translate): CurrentModel {
  const { selection, defaults } = context;
  return (
    (selection && describeSelection(selection, context, t)) ??
    describeDefault(defaults, context, t) ?? { label: t('setting.select-default-model') }
  );
}

function describeSelection(
  selection: ModelSelection,
  { providers, defaults, cloud }: ModelContext,
  t: Translate,
): CurrentModel | undefined {
  const { modelType, provider_id, model_platform, model_type } = selection;
  if (modelType === 'codex_subscription')
    return describeSubscription(selection.codex_model_type, t);
  if (modelType === 'cloud') {
    const own = selection.cloud_model_type;
    return {
      label: cloud.getModelDisplayName(own || defaults.cloud_model_type),
      category: 'cloud',
      id: own || (cloud.getEffectiveModelId(defaults.cloud_model_type) ?? undefined),
    };
  }
  const provider = providers.find(({ id }) => id === provider_id);
  const known = provider && describeProvider(provider);
  if (known) return known;
  const entry = [...CUSTOM_ENTRIES, ...LOCAL_MODEL_PLATFORMS].find(
    ({ id }) => id === model_platform,
  );
  const name = entry?.name ?? model_platform;
  const label = name ? withModelType(name, model_type) : model_type;
  return label ? { label } : undefined;
}

function describeDefault(
  { modelType, cloud_model_type, codex_model_type }: ModelDefaults,
  { providers, cloud }: ModelContext,
  t: Translate,
): CurrentModel | undefined {
  if (modelType === 'codex_subscription') return describeSubscription(codex_model_type, t);
  if (modelType === 'cloud') {
    return {
      label: cloud.getModelDisplayName(cloud_model_type),
      category: 'cloud',
      id: cloud.getEffectiveModelId(cloud_model_type) ?? undefined,
    };
  }
  const preferred = providers
    .filter(({ prefer }) => prefer)
    .map(describeProvider)
    .find((known) => known?.category === modelType);
  // Assume the most common local server until a record says otherwise.
  const [usual] = LOCAL_MODEL_PLATFORMS;
  return preferred ?? (modelType === 'local' && usual ? fromEntry('local', usual) : undefined);
}

function describeProvider(provider: ModelProvider): CurrentModel | undefined {
  const category = isLocal(provider) ? 'local' : 'custom';
  const entries = category === 'local' ? LOCAL_MODEL_PLATFORMS : CUSTOM_ENTRIES;
  const entry = entries.find(({ id }) => id === entryIdOf(provider));
  return entry && fromEntry(category, entry, modelTypeOf(provider));
}

function fromEntry(
  category: ModelCategory,
  { id, name }: { id: string; name: string },
  modelType = '',
) {
  return { label: withModelType(name, modelType), category, id };
}

function describeSubscription(modelType: string | undefined, t: Translate): CurrentModel {
  const model = modelType ? ` (${modelType})` : '';
  return {
    label: t('chat.codex-subscription-model', { model }),
    category: 'custom',
    id: CODEX_SUBSCRIPTION_ID,
  };
}

/** For example "Ollama (llama3)". */
export function withModelType(name: string, modelType: string): string {
  return modelType ? `${name} (${modelType})` : name;
}
