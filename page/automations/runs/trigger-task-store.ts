import type { CreatedExecution, ExecutionChange } from '#api/automations.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { readKeptList } from '#page/foundation/kept-text.ts';

/** An execution that this browser has accepted from the cloud. */
export interface TriggerTask {
  executionId: string;
  /** When it was accepted, or later begun. In epoch milliseconds. */
  takenAt: number;
  triggerId?: number;
  /** Removed once the task is queued in its session. */
  event?: CreatedExecution;
  projectId?: string;
  /** The chat task that carries it out, if it has begun. */
  chatTaskId?: string;
  end?: ExecutionChange;
  /** The end is on its way to the cloud. Earlier versions set this once it had arrived. */
  isSettled?: true;
}

/** The cloud may announce a settled execution again. */
const MOST_SETTLED = 200;

/** Returns the id of the queued message that starts the execution's task. */
export function followUpIdOf(executionId: string): string {
  return `scheduled:${executionId}`;
}

const storageKey = (userId = getAuthStore().user_id) => `quelix:trigger-tasks:v1:${userId ?? 0}`;

/** Read from storage each time, because the user's windows share it. */
export function listTriggerTasks(userId?: number): TriggerTask[] {
  return readKeptList(storageKey(userId)) as TriggerTask[];
}

export function findTriggerTask(executionId: string): TriggerTask | undefined {
  return listTriggerTasks().find((task) => task.executionId === executionId);
}

/** Adds the execution if it is unknown. */
export function changeTriggerTask(executionId: string, change: Partial<TriggerTask>): void {
  const tasks = listTriggerTasks();
  const known = tasks.find((task) => task.executionId === executionId);
  const changed = { takenAt: Date.now(), ...known, ...change, executionId };
  const others = tasks.filter((task) => task !== known);
  write([...others, changed]);
}

function write(tasks: TriggerTask[]): void {
  const settled = tasks.filter(({ isSettled }) => isSettled);
  const forgotten = new Set(settled.slice(0, -MOST_SETTLED));
  const kept = tasks.filter((task) => !forgotten.has(task));
  try {
    localStorage.setItem(storageKey(), JSON.stringify(kept));
  } catch (error) {
    // The storage is full. Only a reload would miss it.
    console.warn('Could not keep the executions of automations:', error);
  }
}

export function forgetTriggerTasks(userId: number): void {
  localStorage.removeItem(storageKey(userId));
}
