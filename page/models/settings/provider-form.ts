import type { ModelTrial } from '#api/backend.ts';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import {
  mergeModelConfigDict,
  parseModelConfigJson,
  splitModelConfig,
} from '#page/run-engine/models/index.ts';
import type { LocalModelPlatform } from '../catalogue/local-platforms.ts';
import {
  BEDROCK_CONVERSE_ID,
  type CloudProviderEntry,
  type SettingText,
} from '../catalogue/providers.ts';
import { modelTypeOf } from '../provider-records.ts';

/** Marks stored records whose key and model have been validated. */
const VALID_PROVIDER_STATE = 2;
/** Stored in place of a key for local servers, which don't need one. */
const NO_KEY = 'not-required';

/** What the user fills in for a provider or a local server. */
export interface ProviderForm {
  apiKey: string;
  apiHost: string;
  model_type: string;
  /** The model's parameters, as JSON text. */
  modelConfigJson: string;
  /** The entry's additional fields, by their keys. */
  externalConfig: Record<string, string>;
}

/** The form with what the user has changed. */
export function withChange(form: ProviderForm, change: Partial<ProviderForm> = {}): ProviderForm {
  const externalConfig = { ...form.externalConfig, ...change.externalConfig };
  return { ...form, ...change, externalConfig };
}

/** What is wrong with each field. */
export type FormProblems = Partial<Record<keyof ProviderForm, SettingText>>;

/** The form as it was saved, or as the catalogue suggests it. */
export function readProviderForm(
  { apiHost, externalConfig = [] }: CloudProviderEntry,
  record: ModelProvider | undefined,
): ProviderForm {
  const { modelConfigDict, extraParams } = splitModelConfig(record?.encrypted_config);
  return {
    apiKey: record?.api_key ?? '',
    apiHost: record?.endpoint_url || apiHost,
    model_type: record?.model_type ?? '',
    modelConfigJson: formatModelConfigJson(modelConfigDict),
    externalConfig: Object.fromEntries(
      externalConfig.map(({ key, value }) => [key, String(extraParams[key] ?? value)]),
    ),
  };
}

/** A local server's usual address, even if another server is already set up. */
export function readLocalForm(
  { defaultEndpoint }: LocalModelPlatform,
  record: ModelProvider | undefined,
): ProviderForm {
  return {
    apiKey: '',
    apiHost: record?.endpoint_url || defaultEndpoint,
    model_type: record ? modelTypeOf(record) : '',
    modelConfigJson: '',
    externalConfig: {},
  };
}

export function checkProviderForm(entryId: string, form: ProviderForm): FormProblems {
  const problems: FormProblems = {};
  if (!form.apiKey.trim() && entryId !== BEDROCK_CONVERSE_ID) {
    problems.apiKey = 'setting.api-key-can-not-be-empty';
  }
  if (!form.apiHost.trim()) problems.apiHost = 'setting.api-host-can-not-be-empty';
  if (!form.model_type.trim()) problems.model_type = 'setting.model-type-can-not-be-empty';
  try {
    parseModelConfigJson(form.modelConfigJson);
  } catch {
    problems.modelConfigJson = 'setting.model-parameters-must-be-valid-json-object';
  }
  return problems;
}

export function checkLocalForm({ apiHost, model_type }: ProviderForm): FormProblems {
  if (!apiHost.trim()) return { apiHost: 'setting.endpoint-url-can-not-be-empty' };
  return model_type.trim() ? {} : { model_type: 'setting.model-type-can-not-be-empty' };
}

export function toTrial(entryId: string, form: ProviderForm): ModelTrial {
  return {
    model_platform: entryId,
    model_type: form.model_type,
    api_key: form.apiKey || null,
    url: form.apiHost,
    model_config_dict: parseModelConfigJson(form.modelConfigJson),
    extra_params: form.externalConfig,
  };
}

export function toLocalTrial(
  platformId: string,
  { apiHost, model_type }: ProviderForm,
): ModelTrial {
  return { model_platform: platformId, model_type, api_key: NO_KEY, url: apiHost };
}

export function toProviderRecord(entryId: string, form: ProviderForm): NewModelProvider {
  const parameters = parseModelConfigJson(form.modelConfigJson);
  return {
    provider_name: entryId,
    api_key: form.apiKey,
    endpoint_url: form.apiHost,
    is_valid: VALID_PROVIDER_STATE,
    model_type: form.model_type,
    encrypted_config: mergeModelConfigDict(form.externalConfig, parameters),
  };
}

export function toLocalRecord(
  platformId: string,
  { apiHost, model_type }: ProviderForm,
): NewModelProvider {
  return {
    provider_name: platformId,
    api_key: NO_KEY,
    endpoint_url: apiHost,
    is_valid: VALID_PROVIDER_STATE,
    model_type,
    encrypted_config: { model_platform: platformId, model_type },
  };
}

function formatModelConfigJson(parameters: Record<string, unknown>): string {
  return Object.keys(parameters).length > 0 ? JSON.stringify(parameters, null, 2) : '';
}
