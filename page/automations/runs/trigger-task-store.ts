import type { CreatedExecution, ExecutionChange } from '#api/automations.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';

/** An execution that this browser has taken from the cloud, from then until the cloud knows its end. */
export interface TriggerTask {
  executionId: string;
  /** Epoch milliseconds. */
  takenAt: number;
  triggerId?: number;
  /** What is to be done; absent once it waits in its session. */
  event?: CreatedExecution;
  projectId?: string;
  /** The chat task that carries it out, if it has begun. */
  chatTaskId?: string;
  end?: ExecutionChange;
  /** The cloud knows the end. */
  isSettled?: true;
}

/** Of the settled ones. The cloud may announce them once more. */
const MOST_REMEMBERED = 200;

/** Of the message by which the task waits in its session. */
export function followUpIdOf(executionId: string): string {
  return `scheduled:${executionId}`;
}

const storageKey = (userId = getAuthStore().user_id) => `quelix:trigger-tasks:v1:${userId ?? 0}`;

/** All windows share them, and none may miss what another has noted a moment ago. */
export function listTriggerTasks(): TriggerTask[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey()) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

export function findTriggerTask(executionId: string): TriggerTask | undefined {
  return listTriggerTasks().find((task) => task.executionId === executionId);
}

/** Notes what happened to the execution, also when it is new here. */
export function changeTriggerTask(executionId: string, change: Partial<TriggerTask>): void {
  const tasks = listTriggerTasks();
  const known = tasks.find((task) => task.executionId === executionId);
  const changed = { takenAt: Date.now(), ...known, ...change, executionId };
  const others = tasks.filter((task) => task !== known);
  write([...others, changed]);
}

function write(tasks: TriggerTask[]): void {
  const settled = tasks.filter(({ isSettled }) => isSettled);
  const forgotten = new Set(settled.slice(0, -MOST_REMEMBERED));
  const kept = tasks.filter((task) => !forgotten.has(task));
  try {
    localStorage.setItem(storageKey(), JSON.stringify(kept));
  } catch (error) {
    // The storage is full. Only a reload would miss it.
    console.warn('Could not keep the executions of automations:', error);
  }
}

registerUserCache((userId) => localStorage.removeItem(storageKey(userId)));
