import type { ChatRunRequest, NewAgent, RemoteSubAgentConfig } from '#api/backend.ts';
import type { ConfigEntry, RemoteSubAgentProvider } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { providerToModelConfig } from '../../models/model-config.ts';
import { fetchModelProviders } from '../../models/model-providers.ts';
import {
  buildRemoteSubAgentConfig,
  REMOTE_SUB_AGENT_PROVIDER,
  toRemoteSubAgentSettings,
} from '../../models/remote-sub-agent.ts';
import { getServerCapabilitiesStore } from '../../models/server-capabilities.ts';
import { buildSearchConfig, needsOwnSearchKeys } from '../../search-settings.ts';
import { getProjects } from '../neighbours.ts';
import { createHistory } from '../reporting/run-history.ts';
import type { RunStream } from '../stream/run-stream.ts';
import { getTaskRecord, hasEarlierTask } from '../transcript/task-records.ts';
import { type ModelType, resolveRunModel } from './choose-model.ts';
import { buildProjectContext } from './project-context.ts';
import { needsBrowser, resolveRunBrowserTargets } from './run-browsers.ts';
import {
  buildConnectorGatewayMcpConfig,
  cloudApiBaseUrl,
  type McpServers,
  mergeMcpServers,
} from './run-connectors.ts';
import { resolveRunSpaceId } from './run-space.ts';
import { ownWorkers } from './run-workers.ts';

export async function resolveRunLanguage(): Promise<string> {
  const { language } = getAuthStore();
  if (language !== 'system') return language;
  const asked = getHost().desktopIpc?.invoke('get-system-language');
  return (await asked?.catch(() => undefined)) || 'en';
}

/** Gathers everything that the backend needs for a new run. */
export async function assembleRun(run: RunStream): Promise<ChatRunRequest> {
  const { start, taskId, sessionMode, projectId } = run;
  const { email, user_id, token } = getAuthStore();
  const workers = ownWorkers();
  const project = getProjects().getProjectById(projectId);
  const workdir_mode = project?.workdirMode ?? undefined;

  const { modelType, model } = await resolveRunModel(projectId);
  run.model = model;
  const search_config = await loadSearchConfig(modelType);
  const remote_sub_agent_config = await loadRemoteSubAgent();
  const gateway = await buildConnectorGatewayMcpConfig(token);
  // Before anything is written, so that a run without its workers leaves no trace.
  const new_agents = await describeWorkers(workers, gateway);
  const env_path = await findEnvironmentFile(email);

  assignSpace(run);
  const record = getTaskRecord(taskId);
  const question = record?.question ?? '';
  if (!start.skipHistoryCreate) {
    await createHistory(run, { workdir_mode }).catch((error) => {
      // A session can't begin without the cloud, but goes on without it.
      if (!hasEarlierTask(projectId, taskId)) throw error;
    });
  } else if (start.historyId) getProjects().setHistoryId(projectId, start.historyId);

  const isResumed = start.resumeRequestId !== undefined;
  return {
    space_id: run.spaceId,
    project_id: projectId,
    task_id: taskId,
    run_id: taskId,
    // The Space may never have been opened here.
    space_root_path: (await scratchSpaceWorkspace(run.spaceId)) || undefined,
    workdir_mode,
    question: question || (isResumed ? translate('chat.resume-interrupted-task') : ''),
    email: email ?? '',
    user_id: user_id ?? undefined,
    ...model,
    thinking_effort: getProjects().getProjectThinkingEffortOverride(projectId),
    installed_mcp: gateway ?? { mcpServers: {} },
    language: run.language,
    allow_local_system: true,
    attaches: (record?.attaches ?? []).map(({ filePath }) => filePath),
    summary_prompt: '',
    new_agents,
    ...(await findBrowsers(needsBrowser(workers, sessionMode, question))),
    env_path,
    search_config,
    server_url: cloudApiBaseUrl(),
    session_mode: sessionMode,
    remote_sub_agent_config,
    project_context: buildProjectContext(projectId, isResumed ? undefined : taskId),
    resume_request_id: start.resumeRequestId,
    review_handoff_ids: start.reviewHandoffIds ?? [],
  };
}

function assignSpace(run: RunStream): void {
  const { projectId } = run;
  const { getProjectById, setProjectSpace } = getProjects();
  run.spaceId = resolveRunSpaceId(projectId);
  if (run.spaceId && run.spaceId !== getProjectById(projectId)?.spaceId) {
    setProjectSpace(projectId, run.spaceId);
  }
}

async function loadSearchConfig(modelType: ModelType): Promise<Record<string, string>> {
  try {
    const entries = listOf<ConfigEntry>(await cloudGet('/api/v1/configs'));
    const search = entries.filter(({ config_group }) => config_group?.toLowerCase() === 'search');
    const capabilities = await getServerCapabilitiesStore().fetchCapabilities();
    return buildSearchConfig(search, {
      includeGoogle: needsOwnSearchKeys(modelType, capabilities),
    });
  } catch (error) {
    console.error('Failed to load search configuration:', error);
    return {};
  }
}

async function loadRemoteSubAgent(): Promise<RemoteSubAgentConfig | null> {
  try {
    const query = { provider_name: REMOTE_SUB_AGENT_PROVIDER, enabled: true };
    const answer = await cloudGet('/api/v1/remote-sub-agent-providers', query);
    const [record] = listOf<RemoteSubAgentProvider>(answer);
    return buildRemoteSubAgentConfig(toRemoteSubAgentSettings(record));
  } catch (error) {
    console.error('Failed to load remote sub agent configuration:', error);
    return null;
  }
}

async function describeWorkers(
  workers: OwnWorker[],
  gateway: McpServers | null,
): Promise<NewAgent[]> {
  const described = workers.flatMap(({ workerInfo }) => workerInfo ?? []);
  const hasOwnModel = described.some(({ model_provider_id: id }) => Number.isInteger(id));
  const providers = hasOwnModel
    ? await untilAnswered(fetchModelProviders).catch((error) => {
        console.error('Failed to load the model providers of workers:', error);
        throw new Error(translate('chat.worker-model-provider-load-failed'));
      })
    : [];
  return described.map(({ name, description, tools, mcp_tools, model_provider_id: id }) => {
    const provider = providers.find((one) => one.id === id);
    if (Number.isInteger(id) && !provider) {
      throw new Error(translate('chat.worker-model-provider-unavailable', { worker: name }));
    }
    return {
      name,
      description,
      tools,
      mcp_tools: mergeMcpServers(mcp_tools as McpServers, gateway),
      ...(provider && { custom_model_config: providerToModelConfig(provider) }),
    };
  });
}

async function findEnvironmentFile(email: string | null): Promise<string> {
  const { desktopApi } = getHost();
  if (!desktopApi || !email) return '';
  try {
    return await desktopApi.getEnvPath(email);
  } catch (error) {
    console.error('Failed to find the environment file:', error);
    return '';
  }
}

async function findBrowsers(isNeeded: boolean) {
  try {
    return await resolveRunBrowserTargets(isNeeded);
  } catch (error) {
    console.error('Failed to find the browsers of the run:', error);
    return { cdp_browsers: [] };
  }
}
