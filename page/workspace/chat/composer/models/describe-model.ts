/*
 * Works out the label of the model that a session will use, and the menu entry that it belongs to.
 * The session's selection is tried first, then the user's default, and at last a prompt to choose
 * one; each step returns undefined to pass on to the next. Providers are matched with the known
 * entries, which supply the name and the id, while the model type is added in brackets.
 */
import type { ModelProvider } from '#api/cloud.ts';
import type { ModelChoice } from '#page/foundation/account/auth-record.ts';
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
import type { CloudModelStore, ModelSelection } from '#page/run-engine/models/index.ts';

/** The subscription comes first, since users who have one want to use it. */
export const CUSTOM_ENTRIES = [...CLOUD_MODEL_PROVIDERS].sort(
  (one, other) => Number(isSubscription(other)) - Number(isSubscription(one)),
);

/** The model that runs will use, as labelled and marked in the menu. */
export interface CurrentModel {
  label: string;
  /**
   * Missing, like the id, when the label matches no entry; the menu then marks nothing as
   * selected.
   */
  category?: ModelCategory;
  id?: string;
}

interface ModelContext {
  /** The session's own choice. */
  selection: ModelSelection | null;
  /**
   * Used for sessions without a choice of their own, and when a choice gives no label.
   */
  defaults: ModelChoice;
  providers: readonly ModelProvider[];
  cloud: Pick<CloudModelStore, 'getModelDisplayName' | 'getEffectiveModelId'>;
}

export function describeCurrentModel(context: ModelContext, t: Translate): CurrentModel {
  return (
    describeSelection(context, t) ??
    describeDefault(context, t) ?? { label: t('setting.select-default-model') }
  );
}

function describeSelection(context: ModelContext, t: Translate): CurrentModel | undefined {
  const { selection } = context;
  if (!selection) return undefined;
  const { modelType, provider_id, model_platform, model_type } = selection;
  if (modelType === 'codex_subscription')
    return describeSubscription(selection.codex_model_type, t);
  if (modelType === 'cloud') return describeCloudModel(context, selection.cloud_model_type);
  // Looked up by id alone. The category comes from the record found, so a selection saved as local
  // can turn out to be custom.
  const provider = context.providers.find(({ id }) => id === provider_id);
  const known = provider && describeProvider(provider);
  if (known) return known;
  // The record is gone or has no entry, so the name comes from what the selection itself
  // remembers: platform `grok` with type `fast` gives "Grok (fast)". An unlisted platform is shown
  // as it is.
  const entry = [...CUSTOM_ENTRIES, ...LOCAL_MODEL_PLATFORMS].find(
    ({ id }) => id === model_platform,
  );
  const name = entry?.name ?? model_platform;
  const label = name ? withModelType(name, model_type) : model_type;
  // With neither a platform nor a model type, the default is described instead.
  return label ? { label } : undefined;
}

function describeDefault(context: ModelContext, t: Translate): CurrentModel | undefined {
  const { modelType, codex_model_type } = context.defaults;
  if (modelType === 'codex_subscription') return describeSubscription(codex_model_type, t);
  if (modelType === 'cloud') return describeCloudModel(context);
  // Providers without a known entry become undefined here, and the search skips them. The category
  // has to match too, so a preferred local provider doesn't stand for a custom default.
  const preferred = context.providers
    .filter(({ prefer }) => prefer)
    .map(describeProvider)
    .find((known) => known?.category === modelType);
  // Assume the most common local server until a record says otherwise.
  const [usual] = modelType === 'local' ? LOCAL_MODEL_PLATFORMS : [];
  // A custom default without a preferred provider gives undefined, and so the prompt to choose
  // one.
  return preferred ?? (usual && { label: usual.name, category: 'local', id: usual.id });
}

/**
 * A session's own choice keeps its id, even if that model is retired and the label names its
 * successor. The default's id is resolved to the effective model, so that the successor is the one
 * marked in the menu.
 */
function describeCloudModel({ defaults, cloud }: ModelContext, chosen?: string): CurrentModel {
  const usual = defaults.cloud_model_type;
  return {
    label: cloud.getModelDisplayName(chosen || usual),
    category: 'cloud',
    id: chosen || (cloud.getEffectiveModelId(usual) ?? undefined),
  };
}

function describeProvider(provider: ModelProvider): CurrentModel | undefined {
  const category = isLocal(provider) ? 'local' : 'custom';
  // The entry is searched only within the provider's own category.
  const entries = category === 'local' ? LOCAL_MODEL_PLATFORMS : CUSTOM_ENTRIES;
  const entry = entries.find(({ id }) => id === entryIdOf(provider));
  if (!entry) return undefined;
  return { label: withModelType(entry.name, modelTypeOf(provider)), category, id: entry.id };
}

function describeSubscription(modelType: string | undefined, t: Translate): CurrentModel {
  // The space belongs to the inserted value, so no gap is left in the text when there is no model
  // type.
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
