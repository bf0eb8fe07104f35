import type { OwnWorker } from '#page/foundation/account/workers.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { findAgentType } from '#page/kit/components/agent-catalogue.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { DEFAULT_WORKFORCE_AGENTS } from './workforce-agents.ts';

/** The task's agents, followed by everyone else who could help. Agents with work come first. */
export function listWorkforce(taskAgents: TaskAgent[], workers: OwnWorker[]): TaskAgent[] {
  const hasWork = ({ tasks }: TaskAgent) => Number(tasks.length > 0);
  return [...taskAgents, ...listOthers(taskAgents, workers)].sort(
    (one, other) => hasWork(other) - hasWork(one),
  );
}

/** The workers that aren't among the task's agents. */
export function listOthers(taskAgents: TaskAgent[], workers: OwnWorker[]): TaskAgent[] {
  const types = new Set(taskAgents.map(({ type }) => type));
  return [
    ...DEFAULT_WORKFORCE_AGENTS,
    ...workers.map((worker) => ({ ...worker, tasks: [], log: [] })),
  ].filter(({ type }) => !types.has(type));
}

/**
 * The user's own record of an agent. Editing, copying and deleting apply to it, not to the run's
 * copy.
 */
export function findOwnWorker(workers: OwnWorker[], { type }: TaskAgent): OwnWorker | undefined {
  return findAgentType(type) ? undefined : workers.find((worker) => worker.type === type);
}

/** A worker as it is stored, with the lists that a run's agents have too. */
export function newWorker(name: string) {
  return { agent_id: name, name, type: name, tasks: [], log: [], activeWebviewIds: [] };
}

/** Adds a copy of one worker under a name that is still free. */
export function duplicateWorker(workers: OwnWorker[], worker: OwnWorker): OwnWorker[] {
  const taken = new Set(workers.flatMap(({ agent_id, name }) => [agent_id, name]));
  const base = translate('agents.copy-of', { name: worker.workerInfo?.name ?? worker.name });
  let name = base;
  for (let number = 2; taken.has(name); number++) name = `${base} ${number}`;
  const { workerInfo, ...copy } = structuredClone(worker);
  return [
    ...workers,
    {
      ...copy,
      ...newWorker(name),
      ...(workerInfo && { workerInfo: { ...workerInfo, name } }),
    },
  ];
}
