import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { cloudModelExtraParams } from '../../models/cloud-model-list.ts';
import { getCloudModelStore } from '../../models/cloud-model-store.ts';
import { splitModelConfig } from '../../models/model-config.ts';
import { fetchModelProviders, findShownProvider } from '../../models/model-providers.ts';
import { isSameChoice, type ModelSelection } from '../../models/model-selection.ts';
import { getNotices, getProjects } from '../neighbours.ts';
import type { RunModel, RunSettings } from './run-settings.ts';

/** The user's settings are known, but no task can begin with them. */
export class UnusableSettings extends Error {}

/** Something that no task can begin without couldn't be read. */
export class UnreadableSettings extends Error {}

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
export async function resolveRunModel(
  projectId: string,
): Promise<Pick<RunSettings, 'model' | 'selection'>> {
  const { getProjectModel, setProjectModel } = getProjects();
  const pinned = getProjectModel(projectId);
  const modelType = modelTypeOf(projectId);
  const { model, ...choice } = await resolve(modelType, pinned);
  const { model_platform, model_type } = model;
  const selection = { modelType, ...choice, model_platform, model_type };
  // A cloud without models of its own gives no address: the user will choose another model and try again.
  const isUsable = model_platform && (model.api_url || model.auth_source);
  // What the user has chosen meanwhile is for the next message.
  if (isUsable && isSameChoice(getProjectModel(projectId), pinned)) {
    setProjectModel(projectId, selection);
  }
  return { model, selection };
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

/** Fails if nobody can tell whether the model still exists: another one must not take its place unasked. */
async function findPinned(id: number | undefined): Promise<ModelProvider | undefined> {
  if (id === undefined) return undefined;
  const providers = await answerInTime(fetchModelProviders()).catch((error) => {
    const shown = findShownProvider(id);
    if (!shown) throw error;
    console.error('Failed to load pinned model provider:', error);
    return [shown];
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
  // Without the cloud's list, nobody can tell whether the wanted model still exists.
  const isListed = found?.source !== 'default' || getCloudModelStore().status !== 'error';
  if (wanted && !isListed) throw new Error(translate('chat.cloud-model-unavailable'));
  if (!found) throw new MissingModel(translate('chat.cloud-model-unavailable'));
  const { model, source } = found;
  const key = await cloudGet('/api/v1/user/key');
  if (source === 'default' && wanted) {
    const names = { requestedModel: wanted, fallbackModel: model.display_name };
    const notice = translate('chat.cloud-model-switched', names);
    console.warn(notice);
    getNotices().warning(notice);
  }
  const isStillDefault = getAuthStore().cloud_model_type === auth.cloud_model_type;
  if (!pinned && isStillDefault && model.id !== wanted) auth.setCloudModelType(model.id);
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

/** Whether it can succeed once the settings can be read, or the user has changed them. */
export function isForWantOfSettings(error: unknown): boolean {
  return isCausedBy(UnusableSettings, error) || isCausedBy(UnreadableSettings, error);
}

function isCausedBy(reason: typeof UnusableSettings, error: unknown): boolean {
  if (error instanceof reason) return true;
  return error instanceof Error && error.cause !== undefined && isCausedBy(reason, error.cause);
}
