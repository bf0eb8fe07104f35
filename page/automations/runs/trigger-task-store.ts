import type { CreatedExecution, ExecutionChange } from '#api/automations.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { keepText, readKeptList, readKeptText } from '#page/foundation/kept-text.ts';

/** An execution that this browser has accepted from the cloud. */
export interface TriggerTask {
  executionId: string;
  /** When it was accepted, or later begun. In epoch milliseconds. */
  takenAt: number;
  triggerId?: number;
  /** Removed once the task is queued in its session. Kept apart from the list, because it can be very long. */
  event?: CreatedExecution;
  projectId?: string;
  /** The chat task that carries it out, if it has begun. */
  chatTaskId?: string;
  end?: ExecutionChange;
  /** The cloud knows that it was cut off. The user can resume or cancel it, which is then its end. */
  isInterrupted?: boolean;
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

const eventKey = (executionId: string, userId?: number) =>
  `${storageKey(userId)}:event:${executionId}`;

/** Read from storage each time, because the user's windows share it. */
export function listTriggerTasks(userId?: number): TriggerTask[] {
  return readTasks(userId).map((task) => {
    const event = !task.isSettled && readKeptText(eventKey(task.executionId, userId));
    return event ? { ...task, event: JSON.parse(event) } : task;
  });
}

function readTasks(userId?: number): TriggerTask[] {
  return readKeptList(storageKey(userId)) as TriggerTask[];
}

export function findTriggerTask(executionId: string): TriggerTask | undefined {
  return listTriggerTasks().find((task) => task.executionId === executionId);
}

/** Adds the execution if it is unknown. Returns false if the browser has no room for the change. */
export function changeTriggerTask(executionId: string, change: Partial<TriggerTask>): boolean {
  const tasks = readTasks();
  const known = tasks.find((task) => task.executionId === executionId);
  const { event, ...changed } = { takenAt: Date.now(), ...known, ...change, executionId };
  if (event && !keepText(eventKey(executionId), JSON.stringify(event))) return false;
  // Removed first, as the list may need its room.
  if ('event' in change && !event) keepText(eventKey(executionId), null);
  const others = tasks.filter((task) => task !== known);
  const isKept = keepText(storageKey(), JSON.stringify(withoutOld([...others, changed])));
  // Nothing stays behind of an execution that can't be kept.
  if (!isKept && !known) keepText(eventKey(executionId), null);
  return isKept;
}

function withoutOld(tasks: TriggerTask[]): TriggerTask[] {
  const settled = tasks.filter(({ isSettled }) => isSettled);
  const forgotten = new Set(settled.slice(0, -MOST_SETTLED));
  return tasks.filter((task) => !forgotten.has(task));
}

export function forgetTriggerTasks(userId: number): void {
  for (const { executionId } of readTasks(userId)) keepText(eventKey(executionId, userId), null);
  keepText(storageKey(userId), null);
}
