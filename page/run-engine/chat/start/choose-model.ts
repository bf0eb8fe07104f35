import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { cloudModelExtraParams } from '../../models/cloud-model-list.ts';
import { getCloudModelStore } from '../../models/cloud-model-store.ts';
import { splitModelConfig } from '../../models/model-config.ts';
import { fetchModelProviders } from '../../models/model-providers.ts';
import type { ModelSelection } from '../../projects/project-types.ts';
import { getNotices, getProjects } from '../neighbours.ts';
import type { RunModel } from './run-settings.ts';

/** The user's settings are known, but no task can begin with them. */
export class UnusableSettings extends Error {}

/** No model is set up for the task. The settings of the models help. */
class MissingModel extends UnusableSettings {}

export const EMPTY_MODEL: RunModel = {
  api_key: '',
  model_type: '',
  model_platform: '',
  api_url: '',
  model_config_dict: {},
  extra_params: {},
};

type ModelType = ModelSelection['modelType'];

/** The type of the session's model, or else of the user's. */
export function modelTypeOf(projectId: string): ModelType {
  return getProjects().getProjectModel(projectId)?.modelType ?? getAuthStore().modelType;
}

/** Uses the session's model, or else the user's, which the session then keeps. */
export async function resolveRunModel(projectId: string): Promise<RunModel> {
  const pinned = getProjects().getProjectModel(projectId);
  const modelType = modelTypeOf(projectId);
  const { model, ...choice } = await resolve(modelType, pinned);
  // A cloud without models of its own gives no address: the user will choose another model and try again.
  if (model.model_platform && (model.api_url || model.auth_source)) {
    const { model_platform, model_type } = model;
    getProjects().setProjectModel(projectId, { modelType, ...choice, model_platform, model_type });
  }
  return model;
}

type Resolution = { model: RunModel } & Partial<ModelSelection>;

async function resolve(modelType: ModelType, pinned: ModelSelection | null): Promise<Resolution> {
  if (modelType === 'cloud') return resolveCloud(pinned);
  if (modelType === 'codex_subscription') {
    const model_type = pinned?.codex_model_type || getAuthStore().codex_model_type || 'gpt-5.5';
    return {
      model: {
        ...EMPTY_MODEL,
        model_type,
        model_platform: 'openai',
        auth_source: 'codex_subscription',
      },
      codex_model_type: model_type,
    };
  }
  if (modelType === 'custom' || modelType === 'local') return resolveProvider(pinned);
  return { model: EMPTY_MODEL };
}

async function resolveProvider(pinned: ModelSelection | null): Promise<Resolution> {
  const chosen = await findPinned(pinned?.provider_id);
  const provider = chosen ?? (await findPreferred());
  if (!provider) throw new MissingModel(translate('chat.no-model-provider'));
  if (!chosen && pinned?.provider_id !== undefined) {
    getNotices().warning(translate('chat.model-fallback-warning'));
  }
  const { modelConfigDict, extraParams } = splitModelConfig(provider.encrypted_config);
  return {
    model: {
      api_key: provider.api_key,
      model_type: provider.model_type,
      model_platform: provider.provider_name,
      api_url: provider.endpoint_url,
      model_config_dict: modelConfigDict,
      extra_params: extraParams,
    },
    provider_id: provider.id,
  };
}

async function findPinned(id: number | undefined): Promise<ModelProvider | undefined> {
  if (id === undefined) return undefined;
  const providers = await fetchModelProviders().catch((error): ModelProvider[] => {
    if (isLostConnection(error)) throw error;
    console.error('Failed to load pinned model provider:', error);
    return [];
  });
  return providers.find((one) => one.id === id);
}

async function findPreferred(): Promise<ModelProvider | undefined> {
  return (await fetchModelProviders({ prefer: true }))[0];
}

async function resolveCloud(pinned: ModelSelection | null): Promise<Resolution> {
  const auth = getAuthStore();
  const catalogue = getCloudModelStore();
  const wanted = pinned?.cloud_model_type || auth.cloud_model_type;
  let found = catalogue.resolveCloudModel(wanted);
  if (found?.source !== 'selected') {
    await catalogue.fetchCloudModels(true);
    found = catalogue.resolveCloudModel(wanted);
  }
  if (!found) throw new MissingModel(translate('chat.cloud-model-unavailable'));
  const { model, source } = found;
  const key = await cloudGet('/api/v1/user/key');
  if (source === 'default' && wanted) {
    const names = { requestedModel: wanted, fallbackModel: model.display_name };
    const notice = translate('chat.cloud-model-switched', names);
    console.warn(notice);
    getNotices().warning(notice);
  }
  if (!pinned && model.id !== auth.cloud_model_type) auth.setCloudModelType(model.id);
  if (!key.value) throw new MissingModel(key.text || translate('chat.cloud-model-key-failed'));
  return {
    model: {
      api_key: key.value,
      model_type: model.model_type,
      model_platform: model.model_platform,
      api_url: key.api_url ?? '',
      model_config_dict: {},
      extra_params: cloudModelExtraParams(model),
    },
    cloud_model_type: model.id,
  };
}

/** Whether that is why something failed. */
export function isForWantOfModel(error: unknown): boolean {
  return isCausedBy(MissingModel, error);
}

/** Whether it can succeed once the user has changed the settings. */
export function isForWantOfSettings(error: unknown): boolean {
  return isCausedBy(UnusableSettings, error);
}

function isCausedBy(reason: typeof UnusableSettings, error: unknown): boolean {
  if (error instanceof reason) return true;
  return error instanceof Error && error.cause !== undefined && isCausedBy(reason, error.cause);
}
