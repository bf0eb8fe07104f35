import type { GatewayProvider } from '#api/connector-gateway.ts';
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
import type { SessionRun } from './session-runs.ts';
import { deriveEnvironments, deriveResources } from './sightings.ts';
import { deriveToolCalls } from './tool-calls.ts';

export interface SessionPanelModel {
  agents: SessionAgent[];
  progress: SessionProgressItem[];
  contextItems: SessionContextItem[];
  environments: SessionEnvironment[];
  resources: SessionResource[];
  files: SessionFileItem[];
}

/** Takes the runs from the newest to the oldest. */
export function buildSessionPanelModel(
  runs: readonly SessionRun[],
  skills: readonly { name: string }[],
  connectors: readonly GatewayProvider[],
): SessionPanelModel {
  const toolCalls = deriveToolCalls(runs);
  return {
    agents: deriveSessionAgents(runs, toolCalls),
    progress: deriveSessionProgress(runs),
    contextItems: deriveContextItems(runs, toolCalls, skills, connectors),
    environments: deriveEnvironments(runs),
    resources: deriveResources(runs),
    files: deriveSessionFiles(runs),
  };
}
