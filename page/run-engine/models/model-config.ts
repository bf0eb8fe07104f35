/*
 * Separates the model's own parameters from the platform's keys, which are stored together in one
 * configuration object, and puts them together again. Parameters parsed from text can be merged
 * into a saved configuration, where they replace the old ones as a whole. For a run, the same
 * split supplies both halves of the result. The functions hold no state and leave the stored
 * object as it was.
 */
import type { ModelConfig } from '#api/backend.ts';
import type { ModelProvider } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import { asRecord } from '#page/foundation/json-value.ts';

/** The model's parameters. All other keys of a configuration belong to the provider's platform. */
const PARAMETERS = 'model_config_dict';

const REASONS = {
  invalid_json: 'Model parameters must be valid JSON.',
  not_object: 'Model parameters must be a JSON object.',
};

export class ModelConfigJsonError extends Error {
  override readonly name = 'ModelConfigJsonError';

  constructor(readonly code: keyof typeof REASONS) {
    super(REASONS[code]);
  }
}

/** Parses the model parameters that the user typed. */
export function parseModelConfigJson(text: string): Record<string, unknown> {
  // `JSON.parse` throws on blank text, but here it means no parameters.
  if (!text.trim()) return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new ModelConfigJsonError('invalid_json');
  }
  // Arrays and `null` are valid JSON but can't hold named parameters.
  if (!isRecord(value)) throw new ModelConfigJsonError('not_object');
  return value;
}

export function splitModelConfig(encryptedConfig: unknown): {
  modelConfigDict: Record<string, unknown>;
  extraParams: Record<string, unknown>;
} {
  const { [PARAMETERS]: parameters, ...extraParams } = asRecord(encryptedConfig);
  return { modelConfigDict: { ...asRecord(parameters) }, extraParams };
}

export function mergeModelConfigDict(
  encryptedConfig: unknown,
  parameters: Record<string, unknown>,
): Record<string, unknown> {
  const { extraParams } = splitModelConfig(encryptedConfig);
  // Empty parameters drop the key instead of storing `{}`: `{ model_config_dict: { temperature: 1
  // }, region: 'eu' }` becomes `{ region: 'eu' }`.
  if (Object.keys(parameters).length === 0) return extraParams;
  return { ...extraParams, [PARAMETERS]: { ...parameters } };
}

/** Converts the user's own provider for a run. */
export function providerToModelConfig(provider: Partial<ModelProvider>): ModelConfig {
  const { modelConfigDict, extraParams } = splitModelConfig(provider.encrypted_config);
  // `||` lets an empty string fall through to the next source. If none names a model, the result
  // has no `model_type` key at all.
  const model_type = String(extraParams.model_type || provider.model_type || '');
  return {
    model_platform: String(extraParams.model_platform || provider.provider_name || ''),
    ...(model_type && { model_type }),
    api_key: String(provider.api_key ?? ''),
    api_url: String(provider.endpoint_url ?? ''),
    model_config_dict: modelConfigDict,
    extra_params: extraParams,
  };
}
