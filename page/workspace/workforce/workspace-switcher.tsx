import type { ReactNode } from 'react';
import { FolderBrowser } from '#page/files/index.ts';
import { useActiveTask, useTaskAgents } from '../chat/use-active-task.ts';
import { useShownTask } from '../chat/use-shown-task.ts';
import { BrowserAgentWorkspace } from './browser/browser-agent-workspace.tsx';
import { type PanActions, WorkforceCanvas } from './canvas/workforce-canvas.tsx';
import { DeveloperAgentWorkspace } from './terminal/developer-agent-workspace.tsx';
import { AgentTitle, WorkspaceHeader } from './workspace-header.tsx';
import { workspaceOf } from './workspaces.ts';

interface Props {
  isOpen: boolean;
  onPanActions(actions: PanActions | null): void;
}

/** The whole team, or one agent's workspace. */
export function WorkspaceSwitcher({ isOpen, onPanActions }: Props): ReactNode {
  const task = useShownTask();
  const agents = useTaskAgents();
  const chosen = useActiveTask((shown) => shown?.activeWorkspace);
  const agent = agents.find(({ agent_id }) => agent_id === chosen);
  const workspace = chosen === 'documentWorkSpace' ? 'files' : agent && workspaceOf(agent);

  if (!task || !workspace) {
    return <WorkforceCanvas taskAssigning={agents} onPanActions={onPanActions} />;
  }
  if (agent && workspace === 'browser') {
    return <BrowserAgentWorkspace key={chosen} task={task} agent={agent} isOpen={isOpen} />;
  }
  if (agent && workspace === 'terminal') {
    return <DeveloperAgentWorkspace key={chosen} task={task} agent={agent} />;
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3">
      <WorkspaceHeader task={task}>{agent && <AgentTitle agent={agent} />}</WorkspaceHeader>
      <div className="flex min-h-0 flex-1 overflow-hidden rounded-card border border-ds-hairline-subtle-default">
        <FolderBrowser />
      </div>
    </div>
  );
}
