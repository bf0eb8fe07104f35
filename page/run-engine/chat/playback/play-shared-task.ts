import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat-state.ts';
import { closeTaskStream, taskStreams } from '../stream/task-streams.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import { createPlayer, play } from './play-steps.ts';
import { openPlaybackJournal } from './playback-journal.ts';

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
