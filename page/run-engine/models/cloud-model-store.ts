/*
 * Holds the catalogue of cloud models for the whole page, saves it between visits and refreshes it
 * on demand. fetchCloudModels decides whether callers get the known list at once or wait, and
 * updateCatalogue does the request and writes its outcome to the store. A failure becomes state
 * instead of an exception and leaves the known models in place. What is saved passes through
 * normalizeCloudModelState before it enters the store.
 */
import { useStore } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { CloudModel } from '#api/cloud.ts';
import { asRecord, stringOf } from '#page/foundation/json-value.ts';
import { storageOfRecords } from '#page/foundation/kept-text.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import {
  buildIfNoneMatchHeader,
  builtInCatalogue,
  type CloudModelCatalogue,
  type CloudModelResolution,
  humanizeModelId,
  normalizeCloudModelState,
  pickDefaultModelId,
  readCloudModels,
  readRetiredModels,
  resolveCloudModel,
} from './cloud-model-list.ts';

const CLOUD_MODELS_FRESH_MS = 60_000;

export interface CloudModelStore extends CloudModelCatalogue {
  status: 'idle' | 'ready' | 'error';
  error: string | null;
  /** Never fails, because there is always a list to fall back on. */
  fetchCloudModels(force?: boolean): Promise<CloudModel[]>;
  resolveCloudModel(requestedId?: string): CloudModelResolution | null;
  getModelDisplayName(id?: string | null): string;
  getEffectiveModelId(id?: string | null): string | null;
}

/** The cloud's names of its models are in the language that it was asked in. */
let askedLanguage = '';
/**
 * Shared by all callers, so at most one update runs at a time, and even a forced fetch joins one
 * already running.
 */
let cloudModelsFetchInFlight: Promise<CloudModel[]> | undefined;

export const cloudModelStore = createStore<CloudModelStore>()(
  persist(
    (_, get) => ({
      ...builtInCatalogue(),
      status: 'idle',
      error: null,

      async fetchCloudModels(force = false) {
        const { models, source, lastFetchedAt } = get();
        // The time is also set by failed attempts. After the first attempt, unforced calls
        // therefore return the known list immediately and at most start an update in the
        // background.
        if (!force && lastFetchedAt > 0) {
          const isFresh =
            source === 'server' &&
            Date.now() - lastFetchedAt < CLOUD_MODELS_FRESH_MS &&
            askedLanguage === languageOfTexts();
          // Use the old list until the new one arrives.
          if (!isFresh) void get().fetchCloudModels(true);
          return models;
        }
        // Cleared on completion, or later fetches would get this old result forever. The promise
        // covers a repeat after a language switch too.
        cloudModelsFetchInFlight ??= updateCatalogue().finally(() => {
          cloudModelsFetchInFlight = undefined;
        });
        return cloudModelsFetchInFlight;
      },
      resolveCloudModel: (requestedId) => resolveCloudModel(get(), requestedId),
      // The words made from the id appear only if the list is empty, since an unknown id otherwise
      // resolves to the default model.
      getModelDisplayName: (id) =>
        resolveCloudModel(get(), id)?.model.display_name ?? humanizeModelId(id),
      getEffectiveModelId: (id) => resolveCloudModel(get(), id)?.model.id ?? null,
    }),
    {
      name: 'cloud-model-storage',
      version: 3,
      storage: createJSONStorage(storageOfRecords),
      // Leaves out status and error, which describe this visit only, and the functions, which
      // cannot be stored as JSON.
      partialize: ({ models, retired, defaultModelId, version, lastFetchedAt, source }) => ({
        models,
        retired,
        defaultModelId,
        version,
        lastFetchedAt,
        source,
      }),
      migrate: normalizeCloudModelState,
      // Runs for each saved state, while migrate runs only if the version number differs.
      // Functions, status and error come from current, because the normalized state has none of
      // them.
      merge: (saved, current) => ({ ...current, ...normalizeCloudModelState(saved) }),
    },
  ),
);

export const getCloudModelStore = cloudModelStore.getState;

export function useCloudModelStore<Selected>(select: (state: CloudModelStore) => Selected) {
  return useStore(cloudModelStore, select);
}

async function updateCatalogue(): Promise<CloudModel[]> {
  const { setState: set, getState: get } = cloudModelStore;
  // Noted before the request, so the comparison at the end can tell whether the names that arrived
  // still fit.
  askedLanguage = languageOfTexts();
  try {
    const answer: unknown = await cloudGet(
      '/api/v1/cloud-models',
      { kind: 'chat' },
      buildIfNoneMatchHeader(get().version),
    );
    set({ ...readAnswer(answer, get()), lastFetchedAt: Date.now(), status: 'ready', error: null });
  } catch (error) {
    // Models, default and version are not touched. Turning "server" into "cache" makes the list
    // count as stale, so the next unforced call tries again.
    set({
      lastFetchedAt: Date.now(),
      status: 'error',
      source: get().source === 'server' ? 'cache' : 'legacy',
      error: (error as Error).message || 'Failed to load cloud models',
    });
  }
  // The language may have changed meanwhile.
  return askedLanguage === languageOfTexts() ? get().models : updateCatalogue();
}

function readAnswer(answer: unknown, known: CloudModelCatalogue): Partial<CloudModelCatalogue> {
  const catalogue = asRecord(answer);
  // Returns the source alone, so the models and version already in the store stay as they are.
  if (catalogue.not_modified) return { source: known.source === 'legacy' ? 'cache' : known.source };
  const models = readCloudModels(catalogue.models);
  // Throwing leads to the catch in updateCatalogue, which keeps the known list instead of
  // replacing it with an empty one.
  if (models.length === 0) throw new Error('Cloud model API returned no chat models');
  return {
    models,
    retired: readRetiredModels(catalogue.retired),
    defaultModelId: pickDefaultModelId(models, catalogue.default_model_id),
    version: stringOf(catalogue.version) ?? 'server',
    source: 'server',
  };
}
