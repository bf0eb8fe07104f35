import { inTurn } from '#page/foundation/in-turn.ts';
import { listTriggerTasks } from './trigger-task-store.ts';

// Some clouds announce executions without an id. They can't be told how these go.

const PREFIX = 'triggered-';
/** An event reaches all tabs within this time. */
const SPREAD_MS = 1000;

const namedHere = new Set<string>();

export function isUnnamed(executionId: string): boolean {
  return executionId.startsWith(PREFIX);
}

/** Passes an id for the execution to `take`, unless another tab has taken the same event. */
export function nameExecution(triggerId: number, take: (id: string) => void): Promise<void> {
  return inTurn('quelix:unnamed-executions', async () => {
    const isTaken = listTriggerTasks().some(
      (task) =>
        isUnnamed(task.executionId) &&
        !namedHere.has(task.executionId) &&
        task.triggerId === triggerId &&
        Date.now() - task.takenAt < SPREAD_MS,
    );
    if (isTaken) return;
    const id = `${PREFIX}${Date.now()}-${Math.random().toString(36).slice(2, 11)}`;
    namedHere.add(id);
    take(id);
  });
}
