import type { ModelConfig } from '#api/backend.ts';
import type { ModelProvider } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';

/** The model's parameters. All other keys of a configuration belong to the provider's platform. */
const PARAMETERS = 'model_config_dict';

const REASONS = {
  invalid_json: 'Model parameters must be valid JSON.',
  not_object: 'Model parameters must be a JSON object.',
};

export class ModelConfigJsonError extends Error {
  override readonly name = 'ModelConfigJsonError';
  readonly code: keyof typeof REASONS;

  constructor(code: keyof typeof REASONS) {
    super(REASONS[code]);
    this.code = code;
  }
}

/** Parses the model parameters that the user typed. */
export function parseModelConfigJson(text: string): Record<string, unknown> {
  if (!text.trim()) return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new ModelConfigJsonError('invalid_json');
  }
  if (!isRecord(value)) throw new ModelConfigJsonError('not_object');
  return value;
}

export function splitModelConfig(encryptedConfig: unknown): {
  modelConfigDict: Record<string, unknown>;
  extraParams: Record<string, unknown>;
} {
  if (!isRecord(encryptedConfig)) return { modelConfigDict: {}, extraParams: {} };
  const { [PARAMETERS]: parameters, ...extraParams } = encryptedConfig;
  return { modelConfigDict: isRecord(parameters) ? { ...parameters } : {}, extraParams };
}

export function mergeModelConfigDict(
  encryptedConfig: unknown,
  parameters: Record<string, unknown>,
): Record<string, unknown> {
  const { extraParams } = splitModelConfig(encryptedConfig);
  if (Object.keys(parameters).length === 0) return extraParams;
  return { ...extraParams, [PARAMETERS]: { ...parameters } };
}

/** Omits fields without a value. */
function buildCustomModelConfig(parts: ModelConfig): ModelConfig {
  const { model_platform, model_type, api_key, api_url, model_config_dict, extra_params } = parts;
  return {
    model_platform,
    ...(model_type && { model_type }),
    ...(api_key !== undefined && { api_key }),
    ...(api_url !== undefined && { api_url }),
    ...(model_config_dict && { model_config_dict: { ...model_config_dict } }),
    ...(extra_params && { extra_params: { ...extra_params } }),
  };
}

/** Converts the user's own provider for a run. Older records call the address `api_url`. */
export function providerToModelConfig(
  provider: Partial<ModelProvider> & { api_url?: string },
): ModelConfig {
  const { modelConfigDict, extraParams } = splitModelConfig(provider.encrypted_config);
  return buildCustomModelConfig({
    model_platform: String(extraParams.model_platform || provider.provider_name || ''),
    model_type: String(extraParams.model_type || provider.model_type || ''),
    api_key: String(provider.api_key ?? ''),
    api_url: String(provider.endpoint_url || provider.api_url || ''),
    model_config_dict: modelConfigDict,
    extra_params: extraParams,
  });
}
