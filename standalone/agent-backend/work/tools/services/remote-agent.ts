import type { RemoteSubAgentConfig } from '#api/backend.ts';
import { say } from '../../../../texts/index.ts';
import type { LongTexts } from '../long-results.ts';
import { createTool, type Tool } from '../tool.ts';
import { askRemoteAgent } from './agent-to-agent.ts';

/** Returns no tool unless the user has set up a remote agent. */
export function remoteAgentTools(
  config: RemoteSubAgentConfig | null,
  longTexts: LongTexts,
): Record<string, Tool> {
  if (!config) return {};
  const { gemini_agents: settings } = config;
  return {
    ask_remote_agent: createTool('ask_remote_agent', {
      label: ({ task }) => ({ kit: 'Remote Agent', method: 'hand over task', input: task }),
      approval: async ({ task }) => ({
        // The remote agent can open any page.
        kind: 'tell',
        title: say('Ask the remote agent'),
        question: say('Send this task to {name}?', { name: settings.agent_name }),
        details: task,
        target: settings.agent_name,
        key: 'remote agent',
        covers: say('A yes for the task covers every call of this tool.'),
      }),
      use: ({ task }, { signal, longest }) =>
        askRemoteAgent(settings, task, { longTexts, longest, signal }),
    }),
  };
}
