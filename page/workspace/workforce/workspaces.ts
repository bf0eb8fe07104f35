import type { TaskAgent } from '#page/run-engine/chat/index.ts';

type Workspace = 'browser' | 'terminal' | 'files';

const WORKSPACES: Partial<Record<string, Workspace>> = {
  browser_agent: 'browser',
  developer_agent: 'terminal',
  document_agent: 'files',
  // It produces pictures, sounds and videos.
  multi_modal_agent: 'files',
};

export function workspaceOf({ type }: TaskAgent): Workspace | undefined {
  return Object.hasOwn(WORKSPACES, type) ? WORKSPACES[type] : undefined;
}

/** Whether the agent has a workspace of its own to show. */
export function hasWorkspace(agent: TaskAgent): boolean {
  return agent.tasks.length > 0 && workspaceOf(agent) !== undefined;
}
