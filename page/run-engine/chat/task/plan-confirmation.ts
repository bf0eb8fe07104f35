import { inTurn } from '#page/foundation/in-turn.ts';
import { localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { isWrittenHere } from '../../projects/project-types.ts';
import type { ChatStore } from '../chat-state.ts';
import { getNotices, getProjects, onProjectsChange } from '../neighbours.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { changeTaskRecord, getTaskRecord, readTaskRecord } from '../transcript/task-records.ts';
import { findRecorded, onTaskShown } from './recorded-tasks.ts';
import type { ChatMessage, ChatTask, Subtask } from './task-types.ts';

const AUTO_CONFIRM_DELAY_MS = 30_000;

/** Starts the plan as it stands, once for all tabs. */
export async function handleConfirmTask(
  store: ChatStore,
  projectId: string,
  taskId: string,
): Promise<void> {
  const task = store.getState().tasks[taskId];
  const plan = task && findWaitingPlan(task);
  if (!plan) return;
  stopCountdown(taskId);
  store.getState().updateTask(taskId, { planDirty: false, autoConfirmDeadline: null });
  await changeTaskRecord(taskId, {
    plan: { id: plan.id, subtasks: task.taskInfo, startedAt: Date.now() },
    planDraft: undefined,
  });
  await sendStart(projectId, taskId);
}

/** Also for a start that a reload kept from reaching the backend. */
export function sendStart(projectId: string, taskId: string): Promise<void> {
  return inTurn(`quelix:start:${taskId}`, async () => {
    const plan = (await readTaskRecord(taskId))?.plan;
    if (!plan?.startedAt || plan.isSent) return;
    try {
      await sendPlan(projectId, plan.subtasks);
      await localPost(at('/task/{projectId}/start', { projectId }), {});
      await changeTaskRecord(taskId, { plan: { ...plan, isSent: true } });
    } catch (error) {
      console.error('Failed to confirm and start task:', error);
      void changeTaskRecord(taskId, { plan: { id: plan.id, subtasks: plan.subtasks } });
      getNotices().error(translate('layout.failed-to-start-task'));
    }
  });
}

/** Keeps unsaved edits for after a reload. */
export function keepPlanDraft(store: ChatStore, taskId: string): void {
  const task = store.getState().tasks[taskId];
  const plan = task && findPlan(task);
  if (!plan || !task.planDirty) return;
  void changeTaskRecord(taskId, { planDraft: { id: plan.id, subtasks: task.taskInfo } });
}

/** Saves the user's changes to the plan, and restarts its countdown. */
export async function savePlan(store: ChatStore, taskId: string): Promise<void> {
  const task = store.getState().tasks[taskId];
  const recorded = findRecorded(taskId);
  const plan = task && findPlan(task);
  if (!recorded || !plan) return;
  const { taskInfo: subtasks } = task;
  // For after a reload, which may keep them from reaching the backend.
  void changeTaskRecord(taskId, { planDraft: { id: plan.id, subtasks, isBeingSaved: true } });
  try {
    await sendPlan(recorded.projectId, subtasks);
  } catch (error) {
    console.error('Failed to persist subtask edits:', error);
    getNotices().error(reasonOf(error, translate('setting.save-failed')));
    keepPlanDraft(store, taskId);
    return;
  }
  // The user may have gone on editing meanwhile.
  const now = store.getState().tasks[taskId];
  if (now?.taskInfo !== subtasks) return;
  void changeTaskRecord(taskId, { plan: { id: plan.id, subtasks }, planDraft: undefined });
  store.getState().updateTask(taskId, { planDirty: false });
  if (findWaitingPlan(now)) countDown(store, recorded.projectId, taskId, plan.id);
}

async function sendPlan(projectId: string, subtasks: Subtask[]): Promise<void> {
  // Without the editor's blank line.
  const task = subtasks.filter(({ content }) => content !== '');
  await localPut(at('/task/{projectId}', { projectId }), { task });
}

/**
 * By task. An entry stays after its countdown has ended, so that the same plan doesn't get a second
 * one.
 */
const countdowns = new Map<string, { planId: string; stop(): void }>();

/** Each plan that appears gets a countdown. One that couldn't be started waits for the user. */
onTaskShown(({ chat, taskId, projectId }) => {
  const task = chat.getState().tasks[taskId];
  if (!task) return;
  const plan = findWaitingPlan(task);
  if (!plan) {
    stopCountdown(taskId);
    chat.getState().updateTask(taskId, { autoConfirmDeadline: null });
  } else if (countdowns.get(taskId)?.planId !== plan.id) {
    countDown(chat, projectId, taskId, plan.id);
  }
});

/**
 * Starts a plan by itself when nobody touches it, in the tab whose countdown ends first. Leaves a plan alone
 * that the user is editing by then. A message that waits may be about the plan: as long as there is one, nothing is
 * counted down.
 */
function countDown(store: ChatStore, projectId: string, taskId: string, planId: string): void {
  stopCountdown(taskId);
  const savedPlan = getTaskRecord(taskId)?.plan;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isHeld: boolean | undefined;

  function followQueue(): void {
    const { queuedMessages = [] } = getProjects().getProjectById(projectId) ?? {};
    const wasHeld = isHeld;
    isHeld = queuedMessages.some(isWrittenHere);
    if (isHeld === wasHeld) return;
    clearTimeout(timer);
    if (!isHeld) timer = setTimeout(end, AUTO_CONFIRM_DELAY_MS);
    const autoConfirmDeadline = isHeld ? null : Date.now() + AUTO_CONFIRM_DELAY_MS;
    store.getState().updateTask(taskId, { autoConfirmDeadline });
  }

  function end(): void {
    stopCountdown(taskId);
    const { tasks, updateTask } = store.getState();
    const task = tasks[taskId];
    if (!task) return;
    updateTask(taskId, { autoConfirmDeadline: null });
    // Another tab's edits are only in the record.
    const { plan, planDraft } = getTaskRecord(taskId) ?? {};
    const isEdited = task.planDirty || planDraft?.id === planId;
    // Saved there since, and counted down anew.
    if (plan !== savedPlan) countDown(store, projectId, taskId, planId);
    else if (findWaitingPlan(task) && !isEdited) void handleConfirmTask(store, projectId, taskId);
  }

  const stopFollowing = onProjectsChange(followQueue);
  countdowns.set(taskId, {
    planId,
    stop() {
      clearTimeout(timer);
      stopFollowing();
    },
  });
  followQueue();
}

function stopCountdown(taskId: string): void {
  countdowns.get(taskId)?.stop();
}

/** Call this when the task leaves the page. */
export function forgetCountdown(taskId: string): void {
  stopCountdown(taskId);
  countdowns.delete(taskId);
}

/** Undefined once somebody has started the task's plan. */
function findWaitingPlan(task: ChatTask): ChatMessage | undefined {
  const plan = findPlan(task);
  return task.status !== 'finished' && plan?.isConfirm === false ? plan : undefined;
}
