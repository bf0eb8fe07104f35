import { localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore, PlaybackType } from '../chat-state.ts';
import { getNotices, getProjects } from '../neighbours.ts';
import { autoConfirmTimers, cancelAutoConfirm } from './task-registries.ts';
import type { ChatMessage, ChatTask, Subtask } from './task-types.ts';

const AUTO_CONFIRM_DELAY_MS = 30_000;

export function findPlanMessage({ messages }: ChatTask): ChatMessage | undefined {
  return messages.findLast(({ step }) => step === 'to_sub_tasks');
}

export async function handleConfirmTask(
  store: ChatStore,
  projectId: string,
  taskId: string,
  type?: PlaybackType,
): Promise<void> {
  const { updateTask } = store.getState();
  const task = store.getState().tasks[taskId];
  if (!task) return;
  cancelAutoConfirm(taskId);
  const plan = writtenLines(task.taskInfo);
  updateTask(taskId, {
    autoConfirmDeadline: null,
    ...(type !== 'replay' && { taskTime: Date.now() }),
    taskInfo: plan,
    taskRunning: plan.map((subtask) => ({ ...subtask })),
    messages: changePlanMessage(task, { isConfirm: true, taskType: 2 }),
  });
  if (!type) {
    try {
      await localPut(at('/task/{projectId}', { projectId }), { task: plan });
      await localPost(at('/task/{projectId}/start', { projectId }), {});
    } catch (error) {
      console.error('Failed to confirm and start task:', error);
      updateTask(taskId, (now) => ({
        messages: changePlanMessage(now, { isConfirm: false }),
        // The user may have stopped it meanwhile.
        ...(now.status !== 'finished' && { status: 'pending' }),
        taskTime: 0,
      }));
      getNotices().error(translate('layout.failed-to-start-task'));
      return;
    }
    // A short run can finish before this request is answered.
    updateTask(taskId, ({ status }) =>
      status === 'finished' ? {} : { activeWorkspace: 'workflow', status: 'running' },
    );
  }
  updateTask(taskId, { planDirty: false });
}

/**
 * Confirms the plan after a while, unless the user is editing it or controls the agents' browser by
 * then.
 */
export function armAutoConfirm(
  store: ChatStore,
  taskId: string,
  projectId: string | undefined,
  type?: PlaybackType,
): void {
  cancelAutoConfirm(taskId);
  const timer = setTimeout(() => {
    autoConfirmTimers.delete(taskId);
    const { tasks, updateTask } = store.getState();
    const task = tasks[taskId];
    if (!task) return;
    const isWanted = isUnconfirmed(task) && !task.isTakeControl && !task.planDirty;
    updateTask(taskId, { planDirty: false, autoConfirmDeadline: null });
    if (!projectId || !isWanted) return;
    handleConfirmTask(store, projectId, taskId, type).catch((error) =>
      console.error('Error in auto-confirm timeout handler:', error),
    );
  }, AUTO_CONFIRM_DELAY_MS);
  autoConfirmTimers.set(taskId, timer);
  const autoConfirmDeadline = Date.now() + AUTO_CONFIRM_DELAY_MS;
  store.getState().updateTask(taskId, { autoConfirmDeadline });
}

/**
 * Asks for confirmation again after a reload, because the backend still waits for it. Returns false if the
 * run has no plan or is already at work.
 */
export function reopenPlan(store: ChatStore, taskId: string, projectId: string): boolean {
  const { tasks, updateTask } = store.getState();
  const task = tasks[taskId];
  const hasBegun = task?.taskAssigning.some(({ tasks, log }) => tasks.length + log.length > 0);
  if (!task || hasBegun || !findPlanMessage(task)) return false;
  if (isUnconfirmed(task)) return true;
  updateTask(taskId, {
    taskInfo: [...task.taskInfo, { id: '', content: '', status: '' }],
    messages: changePlanMessage(task, { isConfirm: false, taskType: 1 }),
  });
  armAutoConfirm(store, taskId, projectId);
  return true;
}

export async function savePlan(store: ChatStore, taskId: string): Promise<void> {
  const task = store.getState().tasks[taskId];
  if (!task) return;
  const { activeProjectId } = getProjects();
  try {
    await persistPlan(task);
  } catch (error) {
    console.error('Failed to persist subtask edits:', error);
    return;
  }
  store.getState().updateTask(taskId, { planDirty: false });
  const saved = store.getState().tasks[taskId];
  if (!activeProjectId || !saved || !isUnconfirmed(saved) || saved.isTakeControl) return;
  armAutoConfirm(store, taskId, activeProjectId);
}

async function persistPlan({ taskInfo }: ChatTask): Promise<void> {
  const projectId = getProjects().activeProjectId;
  if (projectId)
    await localPut(at('/task/{projectId}', { projectId }), { task: writtenLines(taskInfo) });
}

function isUnconfirmed(task: ChatTask): boolean {
  return findPlanMessage(task)?.isConfirm === false;
}

/** Leaves out the editor's blank line. */
function writtenLines(plan: Subtask[]): Subtask[] {
  return plan.filter(({ content }) => content !== '');
}

function changePlanMessage(task: ChatTask, change: Partial<ChatMessage>): ChatMessage[] {
  const plan = findPlanMessage(task);
  return task.messages.map((message) => (message === plan ? { ...message, ...change } : message));
}
