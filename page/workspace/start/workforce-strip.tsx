/*
 * Shows the agents of a session and opens the worker editor for a new worker or an existing one.
 * The list combines the active task's agents with the user's own workers, and an agent gets its
 * actions from the worker found for it. Duplicating and deleting hand a whole new list to the auth
 * store instead of changing the current one.
 */
import { useMemo, useState } from 'react';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { WorkerEditor } from '../agents/editor/index.ts';
import { duplicateWorker, findOwnWorker, listWorkforce } from '../agents/workforce.ts';
import { useActiveTask, useTaskAgents } from '../chat/use-active-task.ts';
import type { AgentActions } from './agent-card.tsx';
import { AgentStrip } from './agent-strip.tsx';

/** The agents that work together, with controls for the user's own workers. */
export function WorkforceStrip() {
  const workers = useWorkerList();
  const taskAgents = useTaskAgents();
  const activeAgentId = useActiveTask((task) => task?.activeAgent);
  const agents = useMemo(() => listWorkforce(taskAgents, workers), [taskAgents, workers]);
  // Null unmounts this editor on closing, so the next opening starts from the worker given then.
  const [edited, setEdited] = useState<OwnWorker | null>(null);
  /** Undefined until it is first opened. */
  const [isAdding, setIsAdding] = useState<boolean>();

  function actionsFor(agent: TaskAgent): AgentActions {
    const worker = findOwnWorker(workers, agent);
    // An agent with no worker of the user's own behind it gets no actions.
    if (!worker) return {};
    const { setWorkerList } = getAuthStore();
    return {
      onEdit: () => setEdited(worker),
      onDuplicate: () => setWorkerList(duplicateWorker(workers, worker)),
      // Compares by identity: another worker with the same contents stays.
      onDelete: () => setWorkerList(workers.filter((one) => one !== worker)),
    };
  }

  return (
    <>
      <AgentStrip
        sortedAgents={agents}
        activeAgentId={activeAgentId}
        actionsFor={actionsFor}
        onAddWorker={() => setIsAdding(true)}
      />
      {/* Stays, with what was typed in it. */}
      {isAdding !== undefined && <WorkerEditor open={isAdding} onOpenChange={setIsAdding} />}
      {edited && (
        <WorkerEditor open onOpenChange={(open) => !open && setEdited(null)} worker={edited} />
      )}
    </>
  );
}
