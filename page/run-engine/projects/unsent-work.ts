import { inTurn } from '#page/foundation/in-turn.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { beginningOf } from '../chat/start/start-task.ts';
import { savePlan, sendStart } from '../chat/task/plan-confirmation.ts';
import { keepAnswer, postReply } from '../chat/task/replies.ts';
import { interactionIdOfAsk } from '../chat/transcript/run-step.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { changeTaskRecord, readTaskRecord } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, runEventIngressRegistry, runProjectionStore } from '../events/index.ts';

/** This soon after sending a message, the user still expects it to start. */
const STILL_WANTED_MS = 10 * 60_000;
const LISTED_AFTER_MS = 1000;

/** Sends the backend what a reload kept from reaching it: the plan as edited, its start, and answers. */
export async function sendUnsent(chat: ChatStore, record: TaskRecord): Promise<void> {
  const { projectId, taskId, plan, planDraft, answers } = record;
  if (planDraft?.isBeingSaved) void savePlan(chat, taskId);
  if (plan?.startedAt && !plan.isSent) void sendStart(projectId, taskId);
  for (const { askId, text, isUnsent } of answers) {
    if (!isUnsent) continue;
    try {
      await postReply(projectId, { agent: '', text, interactionId: interactionIdOfAsk(askId) });
      await keepAnswer(taskId, askId, text);
    } catch (error) {
      // It stays marked as unsent, and is sent again when the session is next opened.
      console.error(`Failed to send the answer to ${askId}:`, error);
    }
  }
}

export function mayStillBegin({ createdAt, notice, stoppedAt }: TaskRecord): boolean {
  return !notice && !stoppedAt && Date.now() - createdAt < STILL_WANTED_MS;
}

/** Begins a task that was still being prepared when its page was closed. */
export async function beginUnsent(chat: ChatStore, { taskId, projectId }: TaskRecord) {
  await inTurn(beginningOf(taskId), async () => {
    // Gives the backend time to list the task, in case another tab has just begun it.
    await new Promise((resolve) => setTimeout(resolve, LISTED_AFTER_MS));
  });
  const record = await readTaskRecord(taskId);
  const { runs } = await fetchProjectRuns(projectId);
  if (runs.some(({ run_id }) => run_id === taskId)) {
    // The closed page's request has arrived after all.
    runEventIngressRegistry.ensureLocal(projectId, taskId, { reconnect: true });
    return;
  }
  if (!record || !mayStillBegin(record)) return;
  const { question, attaches, sessionMode, executionId, historyId, createdAt } = record;
  await chat.getState().startTask(taskId, {
    projectId,
    preserveTaskId: true,
    question,
    attaches,
    sessionMode,
    executionId,
    createdAt,
    ...(historyId && { historyId, skipHistoryCreate: true }),
  });
}

/** Resumes an interrupted task for which the user's request never reached the backend because of a reload. */
export async function resumeUnsent(chat: ChatStore, { taskId, projectId }: TaskRecord) {
  // Another tab may still be resuming it.
  await inTurn(beginningOf(taskId), async () => {});
  const { resumeRequestId, sessionMode } = (await readTaskRecord(taskId)) ?? {};
  if (!resumeRequestId) return;
  const { runs } = await fetchProjectRuns(projectId);
  const status = runs.find(({ run_id }) => run_id === taskId)?.status;
  if (status !== 'interrupted' && status !== 'pending') {
    await changeTaskRecord(taskId, { resumeRequestId: undefined });
    return;
  }
  runProjectionStore.upsertRunSummaries(projectId, runs);
  runProjectionStore.expectStatus(projectId, taskId, 'running');
  await chat.getState().startTask(taskId, {
    projectId,
    sessionMode,
    preserveTaskId: true,
    skipHistoryCreate: true,
    resumeRequestId,
  });
}
