import { getHost } from '#page/foundation/host.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';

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

/** Shows the agent with this id at work, the files for "documentWorkSpace", or else the whole team. */
export function showWorkspace({ chat, taskId }: ShownTask, activeWorkspace = 'workflow'): void {
  chat.getState().updateTask(taskId, { activeWorkspace });
  // Those that the host draws would cover it.
  void getHost().desktopApi?.hideAllWebview();
}
