/*
 * Turns untrusted lists of cloud models, from the cloud or from storage, into a sorted catalogue
 * of chat models, and picks models from it. Entries that lack required texts are dropped one by
 * one, so a bad entry does not cost the whole list. If nothing usable was saved, a built-in list
 * takes its place. Lookups go from the requested id to its successor and then to a default, so
 * they find something as long as the list is not empty. The functions keep no state and do not
 * change their arguments.
 */
import type { CloudModel, CloudModels } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import { DEFAULT_CLOUD_MODEL_ID } from '#page/foundation/account/auth-record.ts';
import { stringOf } from '#page/foundation/json-value.ts';

export type RetiredCloudModel = CloudModels['retired'][number];

/** The last known list of the cloud's models. */
export interface CloudModelCatalogue {
  models: CloudModel[];
  retired: RetiredCloudModel[];
  defaultModelId: string;
  version: string;
  /** In epoch milliseconds; 0 means never. */
  lastFetchedAt: number;
  /** "legacy" is the built-in list, "cache" an earlier answer, "server" a fresh one. */
  source: 'legacy' | 'cache' | 'server';
}

/**
 * Marks a catalogue that did not come from the cloud. It must not be sent as an ETag, and it makes
 * a saved fetch time worthless.
 */
const BUILT_IN_VERSION = 'legacy-fallback';
/**
 * The place of models without a sort_order: behind those with smaller numbers, and by name among
 * themselves.
 */
const LAST_PLACE = 1000;

/**
 * The order matters: the first row becomes the default, and the places turn into sort orders of
 * 10, 20, 30 and so on.
 */
const FALLBACK_CLOUD_MODELS = [
  ['gpt-5.5', 'GPT-5.5', 'azure', 'openai'],
  ['gpt-5.4', 'GPT-5.4', 'azure', 'openai'],
  ['gemini-3.5-flash', 'Gemini 3.5 Flash', 'gemini', 'google'],
  ['gemini-3.1-pro-preview', 'Gemini 3.1 Pro Preview', 'gemini', 'google'],
  ['gemini-3-pro-preview', 'Gemini 3 Pro Preview', 'gemini', 'google'],
  ['gemini-3-flash-preview', 'Gemini 3 Flash Preview', 'gemini', 'google'],
  ['claude-haiku-4-5', 'Claude Haiku 4.5', 'aws-bedrock-converse', 'anthropic'],
  ['claude-sonnet-4-5', 'Claude Sonnet 4.5', 'aws-bedrock-converse', 'anthropic'],
  ['claude-sonnet-4-6', 'Claude Sonnet 4.6', 'aws-bedrock-converse', 'anthropic'],
  ['claude-opus-4-6', 'Claude Opus 4.6', 'aws-bedrock-converse', 'anthropic'],
  ['claude-opus-4-8', 'Claude Opus 4.8', 'aws-bedrock-converse', 'anthropic'],
  ['claude-opus-4-7', 'Claude Opus 4.7', 'aws-bedrock-converse', 'anthropic'],
  ['gpt-5-mini', 'GPT-5 Mini', 'azure', 'openai'],
  ['deepseek-v4-pro', 'DeepSeek V4 Pro', 'deepseek', 'deepseek'],
  ['minimax_m2_7', 'Minimax M2.7', 'minimax', 'minimax'],
] as const;

/** The models to choose from until the cloud has answered. */
function getFallbackCloudModels(): CloudModel[] {
  return FALLBACK_CLOUD_MODELS.map(
    ([id, display_name, model_platform, provider_family], place) => ({
      id,
      display_name,
      model_type: id,
      model_platform,
      provider_family,
      kind: 'chat',
      sort_order: (place + 1) * 10,
      is_default: place === 0,
    }),
  );
}

/**
 * A lastFetchedAt of 0 makes the store's first fetch wait for the cloud instead of returning this
 * list at once.
 */
export function builtInCatalogue(): CloudModelCatalogue {
  return {
    models: getFallbackCloudModels(),
    retired: [],
    defaultModelId: DEFAULT_CLOUD_MODEL_ID,
    version: BUILT_IN_VERSION,
    lastFetchedAt: 0,
    source: 'legacy',
  };
}

/** Accepts what another version of the page has saved. */
export function normalizeCloudModelState(saved: unknown): CloudModelCatalogue {
  if (!isRecord(saved)) return builtInCatalogue();
  const listed = readCloudModels(saved.models);
  // An empty list is replaced as well, so there is something to choose from after any saved state.
  const models = listed.length > 0 ? listed : getFallbackCloudModels();
  const source = saved.source === 'server' || saved.source === 'cache' ? saved.source : 'legacy';
  const version = stringOf(saved.version) ?? BUILT_IN_VERSION;
  // Either sign is enough to set lastFetchedAt to 0. A state saved with source "cache", version
  // "v1" and time 5 keeps the 5; with source "legacy" it gets 0, and the next fetch waits for an
  // answer.
  const isBuiltIn = source === 'legacy' || version === BUILT_IN_VERSION;
  return {
    models,
    retired: readRetiredModels(saved.retired),
    defaultModelId: pickDefaultModelId(models, saved.defaultModelId),
    version,
    lastFetchedAt: !isBuiltIn && typeof saved.lastFetchedAt === 'number' ? saved.lastFetchedAt : 0,
    source,
  };
}

/** Returns only chat models, sorted. */
export function readCloudModels(list: unknown): CloudModel[] {
  if (!Array.isArray(list)) return [];
  return sortCloudModels(
    list
      .map(normalizeCloudModel)
      .filter((model) => model !== null && model.kind === 'chat') as CloudModel[],
  );
}

const REQUIRED_TEXTS = ['id', 'display_name', 'model_type', 'model_platform', 'provider_family'];

function normalizeCloudModel(value: unknown): CloudModel | null {
  if (!isRecord(value)) return null;
  if (!REQUIRED_TEXTS.every((field) => typeof value[field] === 'string')) return null;
  // These defaults replace undefined but not null. A null kind is therefore filtered out as not
  // being "chat", while a null sort_order passes and is handled when sorting. The other fields,
  // such as capabilities, are carried over unchecked.
  const { kind = 'chat', sort_order = LAST_PLACE } = value;
  return { ...value, kind, sort_order } as CloudModel;
}

export function readRetiredModels(list: unknown): RetiredCloudModel[] {
  if (!Array.isArray(list)) return [];
  return list
    .filter((entry) => isRecord(entry) && typeof entry.id === 'string')
    .map(({ id, replaced_by_model_id }) => ({
      id,
      replaced_by_model_id: stringOf(replaced_by_model_id) ?? null,
    }));
}

function sortCloudModels(models: CloudModel[]): CloudModel[] {
  // Sorts a copy, because sort works in place.
  return [...models].sort(
    (one, other) =>
      (one.sort_order ?? LAST_PLACE) - (other.sort_order ?? LAST_PLACE) ||
      one.display_name.localeCompare(other.display_name),
  );
}

/**
 * DEFAULT_CLOUD_MODEL_ID is used only for an empty list. Otherwise the result is the id of a model
 * that is really listed.
 */
export function pickDefaultModelId(models: CloudModel[], wanted: unknown): string {
  return modelOrDefault(models, wanted)?.id ?? DEFAULT_CLOUD_MODEL_ID;
}

export interface CloudModelResolution {
  model: CloudModel;
  source: 'selected' | 'replaced' | 'default';
  requestedModelId?: string;
}

/** Finds the model with this id, or else its successor or the default model. */
export function resolveCloudModel(
  { models, retired, defaultModelId }: CloudModelCatalogue,
  requested: unknown,
): CloudModelResolution | null {
  // An empty or non-text id counts as no request, and the result then has no requestedModelId.
  const requestedModelId = typeof requested === 'string' && requested ? requested : undefined;
  const withId = (id: unknown) => models.find((model) => model.id === id);

  const selected = requestedModelId && withId(requestedModelId);
  if (selected) return { model: selected, source: 'selected', requestedModelId };

  // Follows one step only. If "old" was replaced by "b", then "b" must be in the list; a successor
  // that is itself retired leads to the default model.
  const successor = retired.find(({ id }) => id === requestedModelId)?.replaced_by_model_id;
  const replacement = successor && withId(successor);
  if (replacement) return { model: replacement, source: 'replaced', requestedModelId };

  // The source tells the caller that another model was substituted, and requestedModelId says for
  // which id. Null means that the list is empty.
  const fallback = modelOrDefault(models, defaultModelId);
  return fallback ? { model: fallback, source: 'default', requestedModelId } : null;
}

/**
 * Tries the wanted id, then the first model flagged as default, then the first in the list.
 */
function modelOrDefault(models: CloudModel[], wanted: unknown): CloudModel | undefined {
  const isWanted = ({ id }: CloudModel) => id === wanted;
  return models.find(isWanted) ?? models.find(({ is_default }) => is_default) ?? models[0];
}

/** Makes the cloud send the list only if it has changed. */
export function buildIfNoneMatchHeader(version: string): Record<string, string> | undefined {
  if (version === BUILT_IN_VERSION) return undefined;
  // Versions may come bare or as a complete ETag. Both v1 and W/"v1" are stripped to v1 and then
  // quoted once, giving "v1".
  const tag = version.replace(/^W\//, '').replace(/^"|"$/g, '');
  return tag ? { 'If-None-Match': `"${tag}"` } : undefined;
}

/** Turns "some_model-2" into "Some Model 2". */
export function humanizeModelId(id: string | null | undefined): string {
  return (id ?? '').replace(/[_-]/g, ' ').replace(/(^|\s)\S/g, (start) => start.toUpperCase());
}

/** A cloud without models of its own lists one that names no model. */
export function isUsableModel({ model_type }: CloudModel): boolean {
  return model_type !== '';
}

/** Tells the run which API the model prefers. */
export function cloudModelExtraParams(model: CloudModel): { api_mode?: string } {
  // The capabilities come unchecked from the cloud, so anything but the two known transports adds
  // no parameter.
  const compatibility = model.capabilities?.request_compatibility;
  const transport = isRecord(compatibility) && compatibility.preferred_transport;
  return transport === 'chat_completions' || transport === 'responses'
    ? { api_mode: transport }
    : {};
}
