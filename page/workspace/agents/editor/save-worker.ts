import type { McpServer, ModelConfig } from '#api/backend.ts';
import { fetchMcpServers } from '#page/connectors/index.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker, SelectedTool, WorkerInfo } from '#page/foundation/account/workers.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { AGENT_TYPE_OPTIONS } from '#page/kit/components/agent-catalogue.tsx';
import { agentDisplayName, HIDDEN_AGENTS } from '#page/run-engine/chat/index.ts';
import { activeTaskOf, getProjectStore } from '#page/run-engine/projects/index.ts';
import { resolveAgentAvatarKind } from '../avatar-kind.ts';
import { newWorker } from '../workforce.ts';
import { displayName } from './tool-selection.ts';

/** A worker as the user describes it. */
export interface WorkerDraft {
  name: string;
  description: string;
  tools: SelectedTool[];
  /** Of the user's own provider. */
  providerId?: number;
  /** The model for a task that is already running. */
  model?: ModelConfig;
}

export type NameFault =
  'workforce.worker-name-cannot-be-empty' | 'workforce.worker-name-already-exists';

/** Workers are told apart by name only, so it must differ from the built-in agents' too. */
export function findNameFault(name: string, others: OwnWorker[]): NameFault | null {
  const wanted = name.trim();
  if (!wanted) return 'workforce.worker-name-cannot-be-empty';
  const isTaken =
    others.some((one) => one.type === wanted || one.name === wanted) || isBuiltInName(wanted);
  return isTaken ? 'workforce.worker-name-already-exists' : null;
}

/** Whether users, or the avatars, would take its owner for a built-in agent. */
function isBuiltInName(wanted: string): boolean {
  const names = AGENT_TYPE_OPTIONS.flatMap(({ id, name }) => [id, name, agentDisplayName(id)]);
  return (
    [...names, ...HIDDEN_AGENTS].some((name) => lettersOf(name) === lettersOf(wanted)) ||
    resolveAgentAvatarKind({ agentType: wanted, agentName: wanted }) !== 'custom'
  );
}

function lettersOf(name: string): string {
  return name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '');
}

/**
 * Saves a worker for later tasks, in place of `edited` if it is given. A running task is told about a new
 * worker.
 */
export async function saveWorker(draft: WorkerDraft, edited?: OwnWorker): Promise<void> {
  const name = draft.name.trim();
  const { description, tools, providerId } = draft;
  const workerInfo: WorkerInfo = {
    name,
    description,
    tools: tools.flatMap(({ isLocal, toolkit }) => (isLocal && toolkit ? toolkit : [])),
    mcp_tools: { mcpServers: await findServers(tools, edited) },
    selectedTools: structuredClone(tools),
    ...(providerId !== undefined && { model_provider_id: providerId }),
  };
  const worker: OwnWorker = {
    ...newWorker(name),
    tools: tools.map(displayName),
    workerInfo,
  };

  // Read them again: another window may have changed them in the meantime.
  const { email, workerListData, setWorkerList } = getAuthStore();
  const workers = workerListData[email ?? ''] ?? [];
  const isKnown = workers.some(({ type }) => type === edited?.type);
  if (!edited) announce(workerInfo, draft.model);
  setWorkerList(
    isKnown
      ? workers.map((one) => (one.type === edited?.type ? worker : one))
      : [...workers, worker],
  );
}

/** The agents' configuration of the chosen servers. Keeps the previous one if it can't be read now. */
async function findServers(
  tools: SelectedTool[],
  edited: OwnWorker | undefined,
): Promise<Record<string, unknown>> {
  const chosen = tools.filter(({ isLocal }) => !isLocal);
  if (chosen.length === 0) return {};
  const known = await fetchMcpServers().catch((error) => {
    console.error('Failed to read the servers of the agents:', error);
    return edited?.workerInfo?.mcp_tools.mcpServers ?? {};
  });
  const names = new Set(chosen.flatMap(({ key, mcp_name }) => [key, mcp_name]));
  return Object.fromEntries(Object.entries(known).filter(([name]) => names.has(name)));
}

/** Not awaited, because the worker takes part in later tasks anyway. */
function announce(worker: WorkerInfo, model: ModelConfig | undefined): void {
  const { activeProjectId: projectId, getActiveChatStore } = getProjectStore();
  const task = activeTaskOf(getActiveChatStore());
  if (!projectId || task?.messages.length === 0) return;
  const { name, description, tools, mcp_tools } = worker;
  localPost(at('/task/{projectId}/add-agent', { projectId }), {
    name,
    description,
    tools,
    mcp_tools: mcp_tools as { mcpServers: Record<string, McpServer> },
    email: getAuthStore().email ?? '',
    ...(model && { custom_model_config: model }),
  }).catch(() => {});
}
