/*
 * Builds the data of the side panel from one snapshot of a project's events. The runs are picked
 * and ordered first, then handed to a separate derivation for each list, so the lists agree on
 * which run is current. Tool calls are assembled once in between, because the agents and the
 * context items both draw on them. The skills and connectors matter to the context items alone.
 */
import type { GatewayProvider } from '#api/connector-gateway.ts';
import type { ProjectEventSnapshot } from '#page/run-engine/events/index.ts';
import { isActiveRunStatus } from '../run-status.ts';
import { deriveSessionAgents } from './agents.ts';
import { deriveContextItems } from './context-items.ts';
import { deriveSessionFiles } from './files.ts';
import { deriveSessionProgress } from './progress.ts';
import type {
  SessionAgent,
  SessionContextItem,
  SessionEnvironment,
  SessionFileItem,
  SessionProgressItem,
  SessionResource,
} from './session-items.ts';
import { listSessionRuns, type RunScope } from './session-runs.ts';
import { deriveEnvironments, deriveResources } from './sightings.ts';
import { deriveToolCalls } from './tool-calls.ts';

export interface SessionPanelModel {
  agents: SessionAgent[];
  progress: SessionProgressItem[];
  contextItems: SessionContextItem[];
  environments: SessionEnvironment[];
  resources: SessionResource[];
  files: SessionFileItem[];
  currentRunId?: string;
  /** The current run is at work, or waits for the user. */
  isLive: boolean;
}

export function buildSessionPanelModel(
  snapshot: Pick<ProjectEventSnapshot, 'chat' | 'view'>,
  scope: RunScope,
  skills: readonly { name: string }[],
  connectors: readonly GatewayProvider[],
): SessionPanelModel {
  const runs = listSessionRuns(snapshot, scope);
  // Undefined only when there are no runs, since listSessionRuns otherwise marks one of those it
  // returns. The model then has no currentRunId, and isLive is false.
  const current = runs.find(({ isCurrent }) => isCurrent);
  const toolCalls = deriveToolCalls(runs);
  return {
    agents: deriveSessionAgents(runs, toolCalls),
    progress: deriveSessionProgress(runs),
    contextItems: deriveContextItems(runs, toolCalls, skills, connectors),
    environments: deriveEnvironments(runs),
    resources: deriveResources(runs),
    files: deriveSessionFiles(runs),
    currentRunId: current?.runId,
    isLive: current !== undefined && isActiveRunStatus(current.status),
  };
}
