/*
 * Tells a past run again in a chat store. The task is created afresh and played from the requested
 * source, with the cloud as second choice when another source fails. If nothing works, the task is
 * finished with a notice and the error is thrown on. Otherwise the task becomes the active one,
 * and then either its plan is opened again for the user or it is confirmed as a replay and, if the
 * run goes on, marked as running.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore, ReplaySource, TaskReplay } from '../chat-state.ts';
import { getProjects } from '../neighbours.ts';
import { startTask } from '../start/start-task.ts';
import { taskStreams } from '../stream/task-streams.ts';
import { reopenPlan } from '../task/plan-confirmation.ts';
import { agentMessage, userMessage } from '../task/task.ts';
import type { ChatTask } from '../task/task-types.ts';

const UNAVAILABLE = 'Unable to replay this legacy task';

export async function replayTask(
  store: ChatStore,
  taskId: string,
  { question, delay, source = 'cloud', detachAfterCatchUp, historyId, ...replay }: TaskReplay,
): Promise<void> {
  const projectId = replay.projectId ?? getProjects().activeProjectId;
  if (!projectId) {
    console.error("Can't replay task because no project id provided");
    return;
  }
  // A new record would miss all earlier steps.
  if (taskStreams.get(taskId)?.store === store) {
    // A stream that belongs to another store doesn't count, so a chat that was built anew gets its
    // own replay.
    console.log(`Task ${taskId} already has an active SSE connection, skipping history replay`);
    return;
  }
  const state = store.getState();

  function play(from: ReplaySource): Promise<void> {
    // Start afresh, so that steps of an earlier attempt don't appear twice.
    state.create(taskId, 'replay');
    // Only the part before the first bar is shown: "Compare apps|and more" becomes "Compare apps".
    const [shown = ''] = question.split('|');
    state.updateTask(taskId, { hasMessages: true, messages: [userMessage(shown)] });
    // Detaching is passed on for the journal alone. After a fallback, the cloud's recording is
    // played to its end even if detachAfterCatchUp is set.
    return startTask(store, taskId, {
      type: 'replay',
      projectId: projectId ?? undefined,
      delay,
      historyId,
      replaySource: from,
      detachReplayAfterCatchUp: from === 'local_durable' && detachAfterCatchUp,
    });
  }

  try {
    try {
      await play(source);
    } catch (error) {
      // The user may have removed the task meanwhile.
      const isGone = !store.getState().tasks[taskId];
      // Another play() would create the task anew, so a removed task has to stop here.
      if (source === 'cloud' || isGone) throw error;
      console.warn(
        `[ChatStore] Canonical replay failed for ${taskId}; falling back to cloud playback`,
        error,
      );
      await play('cloud');
    }
  } catch (error) {
    console.error(`Failed to replay task ${taskId}:`, error);
    const notice = translate('chat.legacy-task-replay-unavailable');
    // The notice is added unless an agent's message already has it, translated or in the English
    // wording above. The task is finished in both cases.
    state.updateTask(taskId, ({ messages }) => ({
      isPending: false,
      status: 'finished',
      ...(!messages.some(
        ({ role, content }) =>
          role === 'agent' && (content === notice || content.includes(UNAVAILABLE)),
      ) && { messages: [...messages, agentMessage(notice)] }),
    }));
    throw error;
  }
  if (!store.getState().tasks[taskId]) return;
  state.setActiveTaskId(taskId);
  // The run is still in progress.
  if (detachAfterCatchUp && reopenPlan(store, taskId, projectId)) return;
  // Not awaited, so the replay resolves without it. A plan that was reopened has returned before
  // this line, since confirming it here would take the decision from the user.
  void state.handleConfirmTask(projectId, taskId, 'replay');
  if (detachAfterCatchUp) state.updateTask(taskId, markAsRunning);
}

/** Marks the task as running, so that the user can pause and stop it after a reload. */
function markAsRunning({ status, taskAssigning, taskTime }: ChatTask): Partial<ChatTask> {
  // A task past pending keeps its status. A start time that is already set is kept too, while the
  // 0 set at the start of a replay gives way to the present.
  if (status !== 'pending' || taskAssigning.length === 0) return {};
  return { status: 'running', taskTime: taskTime || Date.now() };
}
