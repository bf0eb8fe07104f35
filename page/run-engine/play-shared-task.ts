import { eventTypeOfStep, type RunEvent, type StepName } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from './chat/chat-state.ts';
import { createPlayer, play } from './chat/play-steps.ts';
import { closeTaskStream, taskStreams } from './chat/stream/task-streams.ts';
import type { TaskRecord } from './chat/transcript/task-record.ts';
import { fitForView, getProjectEventStore } from './events/project-event-store.ts';
import { normalizeRunEvent } from './events/run-event.ts';

/** Seconds between two steps. */
const DELAY = 0.1;

interface SharedTask {
  shareToken: string;
  /** The task's id where it was recorded. */
  recordedId: string;
}

/**
 * Plays a task that somebody has shared, in a session of its own, until it ends or `endTask` is called.
 * Anybody with the link may watch, signed in or not.
 */
export async function playSharedTask(
  chat: ChatStore,
  task: Pick<TaskRecord, 'taskId' | 'projectId' | 'question'>,
  { shareToken, recordedId }: SharedTask,
): Promise<void> {
  const record = { ...task, createdAt: Date.now(), attaches: [], answers: [], isPlayback: true };
  const player = createPlayer(chat, record);
  const journal = openPlaybackJournal(task.projectId, recordedId);
  const controller = new AbortController();
  const { signal } = controller;
  const stream = { controller, isIdle: () => false, isPlayback: true };
  let shownId: string | undefined;

  function show(): void {
    player.show();
    const taskId = player.taskId();
    if (taskId === shownId) return;
    const { activeTaskId, setActiveTaskId } = chat.getState();
    // The user may have begun a task of their own.
    if (!shownId || activeTaskId === shownId) setActiveTaskId(taskId);
    if (shownId) taskStreams.delete(shownId);
    taskStreams.set(taskId, stream);
    shownId = taskId;
  }

  show();
  const query = { delay_time: DELAY };
  const path = at('/api/v1/chat/share/playback/{shareToken}', { shareToken }, query);
  try {
    await play({ path, taskId: recordedId, signal }, (step, data, time) => {
      player.take(step, data, time);
      journal.add(player.taskId(), step, data, time);
      show();
    });
    if (signal.aborted) player.stop();
    else player.end('completed');
  } catch (error) {
    player.fail(reasonOf(error, translate('chat.replay-data-unavailable')));
  }
  journal.end(player.taskId(), signal.aborted);
  closeTaskStream(player.taskId());
}

/**
 * Tells the session's other screens what happens in a playback. For the user's own tasks, the backend's
 * journal does so.
 */
function openPlaybackJournal(projectId: string, recordedId: string) {
  const view = getProjectEventStore(projectId);
  view.startWithoutHistory();
  const sequences = new Map<string, number>();
  let lastAt = 0;

  function tell(run_id: string, event: Pick<RunEvent, 'event_type'> & Partial<RunEvent>): void {
    const sequence = (sequences.get(run_id) ?? 0) + 1;
    sequences.set(run_id, sequence);
    const event_id = `${run_id}/${sequence}`;
    const common = { event_id, project_id: projectId, run_id, sequence, created_at: lastAt };
    view.enqueue(fitForView(normalizeRunEvent({ ...common, ...event })));
  }

  return {
    add(taskId: string, step: StepName, data: unknown, time: number): void {
      lastAt = time;
      const payload = typeof data === 'string' ? { message: data } : asRecord(data);
      // The task as a whole isn't one of its own subtasks.
      const own = payload.task_id === recordedId && { task_id: taskId };
      tell(taskId, {
        event_type: eventTypeOfStep(step),
        legacy_step: step,
        payload: { ...payload, ...own },
      });
    },
    end(taskId: string, isStopped: boolean): void {
      tell(taskId, { event_type: isStopped ? 'run.cancelled' : 'run.completed' });
    },
  };
}
