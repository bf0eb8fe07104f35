import { findAgentType, SINGLE_AGENT_TYPE } from '#page/kit/components/agent-catalogue.tsx';
import { SINGLE_AGENT_NAME, type TaskAgent } from '#page/run-engine/chat/index.ts';
import { type Tasks, usePreviewedTasks } from '../previewed-tasks.ts';

/** What one agent's commands wrote while it worked on one subtask. */
export interface AgentTerminalStream {
  id: string;
  agentName: string;
  taskLabel: string;
  lines: string[];
  status: 'running' | 'idle';
}

/** The oldest task first, each in the order of its plan. */
export function collectAgentTerminalStreams(tasks: Tasks): AgentTerminalStream[] {
  return Object.entries(tasks).flatMap(([taskId, { taskAssigning }]) =>
    taskAssigning.flatMap((agent) =>
      agent.tasks.flatMap(({ id, content, status, terminal: lines }) =>
        lines?.length
          ? {
              // The same after a reload, for tabs that were left open.
              id: `${taskId}:${id}`,
              agentName: nameOf(agent),
              taskLabel: content?.trim() ?? '',
              lines,
              status: status === 'running' ? 'running' : 'idle',
            }
          : [],
      ),
    ),
  );
}

function nameOf({ name, type }: TaskAgent): string {
  if (name) return name;
  return type === SINGLE_AGENT_TYPE ? SINGLE_AGENT_NAME : (findAgentType(type)?.name ?? type);
}

interface StreamsOptions {
  /** False for lists, which new output doesn't change. */
  trackOutput?: boolean;
}

/** The streams of the session whose preview is shown. */
export function useAgentTerminalStreams({ trackOutput = true }: StreamsOptions = {}) {
  return usePreviewedTasks(collectAgentTerminalStreams, (before, now) =>
    sameAgentTerminalStreams(before, now, trackOutput),
  );
}

function sameAgentTerminalStreams(
  before: AgentTerminalStream[],
  now: AgentTerminalStream[],
  trackOutput: boolean,
): boolean {
  return (
    before.length === now.length &&
    before.every((stream, at) => {
      const other = now[at];
      return (
        stream.id === other?.id &&
        stream.agentName === other.agentName &&
        stream.taskLabel === other.taskLabel &&
        stream.status === other.status &&
        (!trackOutput || stream.lines === other.lines)
      );
    })
  );
}
