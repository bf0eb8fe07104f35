/*
 * Collects the part of a run's request that depends on the user's settings, and tells whether it
 * differs from that of an earlier run. The connectors are read first, because the workers'
 * descriptions include them; the other parts are then read side by side. Reads that may fail go
 * through orElse, which chooses between a substitute and an error. An UnusableSettings error
 * passes through it unchanged, while other failures give way to the earlier value or a default
 * where there is one. The comparison runs the same gathering, so both uses follow the same rules.
 */
import type { NewAgent, RemoteSubAgentConfig } from '#api/backend.ts';
import type { ConfigEntry, RemoteSubAgentProvider } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { isSameJson } from '#page/foundation/json-value.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { listOf, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { providerToModelConfig } from '../../models/model-config.ts';
import { fetchModelProviders } from '../../models/model-providers.ts';
import { isSameChoice } from '../../models/model-selection.ts';
import {
  buildRemoteSubAgentConfig,
  REMOTE_SUB_AGENT_PROVIDER,
  toRemoteSubAgentSettings,
} from '../../models/remote-sub-agent.ts';
import { getServerCapabilitiesStore } from '../../models/server-capabilities.ts';
import { buildSearchConfig, needsOwnSearchKeys } from '../../search-settings.ts';
import { getProjects } from '../neighbours.ts';
import {
  modelTypeOf,
  resolveRunModel,
  UnreadableSettings,
  UnusableSettings,
} from './choose-model.ts';
import { cloudApiBaseUrl, loadConnectors, type McpServers } from './run-connectors.ts';
import type { RunSettings } from './run-settings.ts';
import { ownWorkers } from './run-workers.ts';

/** How long a message waits for settings before it does with those of the session's last task. */
const PATIENCE_MS = 2000;

/** Returns false also if they can't be read, except for what the page itself knows: the user's choices. */
export async function haveSettingsChanged(
  projectId: string,
  before: RunSettings,
): Promise<boolean> {
  // These two checks need no request, so a new choice counts as a change even when the cloud can't
  // be reached.
  const effort = getProjects().getProjectThinkingEffortOverride(projectId);
  if (effort !== before.thinking_effort || hasOtherModel(projectId, before)) return true;
  try {
    // Passing `before` makes a part that can't be read come back with its old value, so it
    // compares as equal and doesn't count as a change.
    const now = await answerInTime(gatherSettings(projectId, before), PATIENCE_MS);
    return !isSameJson(now, before);
  } catch (error) {
    // A new start will tell the user what is wrong with them.
    return error instanceof UnusableSettings;
  }
}

function hasOtherModel(projectId: string, { selection }: RunSettings): boolean {
  // Null means that the project has no choice of its own, which is no departure from the earlier
  // selection.
  const chosen = getProjects().getProjectModel(projectId);
  return chosen !== null && !isSameChoice(chosen, selection);
}

/**
 * A part that can't be read stays as it was `before`, for the session's last task. Only the model that the user has
 * chosen since has no substitute.
 */
export async function gatherSettings(
  projectId: string,
  before?: RunSettings,
): Promise<RunSettings> {
  const thinking_effort = getProjects().getProjectThinkingEffortOverride(projectId);
  // Once the user has chosen another model this is undefined, so orElse has no substitute and the
  // old model can't slip into the new run.
  const modelBefore = before && !hasOtherModel(projectId, before) ? before : undefined;
  // Awaited before the others because describeWorkers copies these servers into the tools of each
  // worker.
  const installed_mcp = await orElse(
    before?.installed_mcp ?? { mcpServers: {} },
    loadConnectors,
    'Failed to load the connectors:',
  );
  // The names on the left match the reads by position, so both lists must change together. One
  // rejected read rejects the whole gathering.
  const [
    { model, selection },
    new_agents,
    search_config,
    remote_sub_agent_config,
    env_path,
    language,
  ] = await Promise.all([
    orElse(modelBefore, () => resolveRunModel(projectId), 'Failed to load the model:'),
    orElse(before?.new_agents, () => describeWorkers(installed_mcp), 'Failed to load the workers:'),
    orElse(
      before?.search_config ?? {},
      () => loadSearchConfig(projectId),
      'Failed to load search configuration:',
    ),
    orElse(
      before?.remote_sub_agent_config ?? null,
      loadRemoteSubAgent,
      'Failed to load remote sub agent configuration:',
    ),
    orElse(before?.env_path ?? '', findEnvironmentFile, 'Failed to find the environment file:'),
    resolveRunLanguage(),
  ]);
  return {
    model,
    selection,
    thinking_effort,
    installed_mcp,
    language,
    new_agents,
    env_path,
    search_config,
    server_url: cloudApiBaseUrl(),
    remote_sub_agent_config,
  };
}

/** Without anything `instead`, a lost request is repeated, and a failure is passed on. */
async function orElse<Part>(
  instead: Part | undefined,
  read: () => Promise<Part>,
  failure: string,
): Promise<Part> {
  try {
    // The await keeps a rejection inside this try; returning the bare promise would bypass the
    // substitute.
    return await (instead === undefined ? untilAnswered(read) : read());
  } catch (error) {
    // Such settings were read but can't be used, so the old value must not hide that from the
    // user.
    if (error instanceof UnusableSettings) throw error;
    console.error(failure, error);
    // Compared with undefined, because null, an empty string and an empty object are valid
    // substitutes.
    if (instead !== undefined) return instead;
    const reason = reasonOf(error, translate('chat.task-admission-failed'));
    throw new UnreadableSettings(reason, { cause: error });
  }
}

async function resolveRunLanguage(): Promise<string> {
  const { language } = getAuthStore();
  if (language !== 'system') return language;
  // Without the desktop application there is nothing to ask. That case, a failed call and an empty
  // answer all end in 'en', so the language can't stop a run.
  const asked = getHost().desktopIpc?.invoke('get-system-language');
  return (await asked?.catch(() => undefined)) || 'en';
}

async function loadSearchConfig(projectId: string): Promise<Record<string, string>> {
  const entries = listOf<ConfigEntry>(await cloudGet('/api/v1/configs'));
  // The group's case doesn't matter: 'Search' and 'search' both count, and an entry without a
  // group is dropped.
  const search = entries.filter(({ config_group }) => config_group?.toLowerCase() === 'search');
  const capabilities = await getServerCapabilitiesStore().fetchCapabilities();
  return buildSearchConfig(search, {
    includeGoogle: needsOwnSearchKeys(modelTypeOf(projectId), capabilities),
  });
}

async function loadRemoteSubAgent(): Promise<RemoteSubAgentConfig | null> {
  const query = { provider_name: REMOTE_SUB_AGENT_PROVIDER, enabled: true };
  const answer = await cloudGet('/api/v1/remote-sub-agent-providers', query);
  // Only the first enabled provider is used; with an empty list `record` is undefined.
  const [record] = listOf<RemoteSubAgentProvider>(answer);
  return buildRemoteSubAgentConfig(toRemoteSubAgentSettings(record));
}

async function describeWorkers({ mcpServers }: McpServers): Promise<NewAgent[]> {
  const described = ownWorkers().flatMap(({ workerInfo }) => workerInfo ?? []);
  // The providers are fetched only if some worker names one by an integer id.
  const hasOwnModel = described.some(({ model_provider_id: id }) => Number.isInteger(id));
  const providers = hasOwnModel
    ? await untilAnswered(() => fetchModelProviders()).catch((error) => {
        console.error('Failed to load the model providers of workers:', error);
        // A plain Error, unlike the one for a missing provider below, so orElse may still fall
        // back on the workers of the earlier run.
        throw new Error(translate('chat.worker-model-provider-load-failed'));
      })
    : [];
  return described.map(({ name, description, tools, mcp_tools, model_provider_id: id }) => {
    const provider = providers.find((one) => one.id === id);
    // The list was read and lacks the id, for example 9 when only provider 3 exists. Going on
    // would silently run the worker on another model.
    if (Number.isInteger(id) && !provider) {
      throw new UnusableSettings(
        translate('chat.worker-model-provider-unavailable', { worker: name }),
      );
    }
    // The user's connectors are spread last, so they win over a worker's own server of the same
    // name. Without a provider the key custom_model_config is absent altogether.
    return {
      name,
      description,
      tools,
      mcp_tools: { mcpServers: { ...(mcp_tools as McpServers).mcpServers, ...mcpServers } },
      ...(provider && { custom_model_config: providerToModelConfig(provider) }),
    };
  });
}

async function findEnvironmentFile(): Promise<string> {
  const { desktopApi } = getHost();
  const { email } = getAuthStore();
  // The path belongs to an account on the desktop, so without either of them it is empty.
  return desktopApi && email ? desktopApi.getEnvPath(email) : '';
}
