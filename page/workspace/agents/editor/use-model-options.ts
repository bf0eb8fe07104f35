/*
 * Gathers the models to choose from into one list per platform, each option carrying the config
 * that is saved with a worker. Cloud models come from a store, while the user's providers are
 * split by isLocal into two lists, so none appears in both.
 */
import type { ModelConfig } from '#api/backend.ts';
import type { ModelProvider } from '#api/cloud.ts';
import {
  CLOUD_MODEL_PROVIDERS,
  entryIdOf,
  isLocal,
  LOCAL_MODEL_PLATFORMS,
  modelTypeOf,
  useLatestCloudModels,
  useModelProviders,
} from '#page/models/index.ts';
import { providerToModelConfig, useCloudModelStore } from '#page/run-engine/models/index.ts';
import { withModelType } from '../../chat/composer/models/describe-model.ts';

/**
 * The options record is keyed by this list, so a platform added here won't compile until
 * useModelOptions fills it.
 */
export const MODEL_PLATFORMS = ['quelix', 'custom', 'local'] as const;
export type ModelPlatform = (typeof MODEL_PLATFORMS)[number];

export interface ModelOption {
  value: string;
  label: string;
  config: ModelConfig;
  /** Of the user's own provider. */
  providerId?: number;
}

/** The models that a worker may have for itself. The user's own are known once they have been loaded. */
export function useModelOptions(): {
  options: Record<ModelPlatform, ModelOption[]>;
  areOwnKnown: boolean;
} {
  useLatestCloudModels();
  const models = useCloudModelStore((state) => state.models);
  const { providers, isPending, error } = useModelProviders();
  const options = {
    quelix: models.map(({ id, display_name, model_platform, model_type }) => ({
      value: id,
      label: display_name,
      config: { model_platform, model_type },
    })),
    custom: optionsOf(
      providers.filter((provider) => !isLocal(provider)),
      CLOUD_MODEL_PROVIDERS,
    ),
    local: optionsOf(providers.filter(isLocal), LOCAL_MODEL_PLATFORMS),
  };
  // False after a failed load too, so that an empty list isn't taken as proof that a provider is
  // gone.
  return { options, areOwnKnown: !isPending && !error };
}

function optionsOf(
  providers: ModelProvider[],
  platforms: readonly { id: string; name: string }[],
): ModelOption[] {
  return providers.flatMap((provider) => {
    const platform = platforms.find(({ id }) => id === entryIdOf(provider));
    // A provider whose entry isn't in the catalogue is left out, as flatMap drops the empty array.
    if (!platform) return [];
    return {
      value: String(provider.id),
      label: withModelType(platform.name, modelTypeOf(provider)),
      config: providerToModelConfig(provider),
      providerId: provider.id,
    };
  });
}
