/*
 * Opens the stream that tells a past task again: from the backend's journal, from the steps stored
 * in the cloud or through a share token. The run is set up first, then given its history entry and
 * pictures, and only then is the stream opened. How long the promise lasts depends on the kind: a
 * share doesn't wait for the stream, a detached journal waits until it has caught up, and the
 * others wait for the end.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet, resolveCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import type { ChatStore, PlaybackType, TaskStart } from '../chat-state.ts';
import { getProjects } from '../neighbours.ts';
import { assignSpace } from '../start/run-request.ts';
import { settleSessionMode } from '../start/settle-session-mode.ts';
import { openStream, waitForStream } from '../stream/open-stream.ts';
import { isStillWanted, openRun, type RunStream } from '../stream/run-stream.ts';

/** Plays back how a task went. The caller creates the task. */
export async function startPlayback(
  store: ChatStore,
  taskId: string,
  start: TaskStart & { type: PlaybackType },
): Promise<void> {
  const { type, delay = 0 } = start;
  if (type === 'replay') {
    store.getState().updateTask(taskId, { type, delayTime: delay, taskTime: 0 });
  }
  const projectId = start.projectId ?? getProjects().activeProjectId ?? undefined;
  const sessionMode = settleSessionMode(projectId, start.sessionMode);
  const run = openRun(store, taskId, start, { projectId, sessionMode });
  run.history = Promise.resolve(start.historyId);
  if (!run.isJournal) {
    // Has to be there before the stream opens, as steps may arrive at once. A journal is played
    // without these pictures.
    run.snapshots = listOf(await cloudGet('/api/v1/chat/snapshots', { api_task_id: taskId }));
  }
  if (projectId) assignSpace(run, projectId);
  const request = await playbackRequest(taskId, run);
  // The awaits above take time in which the run may have become unwanted, so this is asked right
  // before opening the stream.
  if (!isStillWanted(run)) return;

  const ended = openStream(run, { method: 'GET', ...request });
  if (type === 'share') {
    // Nobody awaits this promise, so without the handler a failure would be an unhandled
    // rejection.
    ended.catch((error) => console.error(`SSE admission failed for task ${taskId}:`, error));
    return;
  }
  if (run.isJournal && start.detachReplayAfterCatchUp) {
    // Checked at the moment of catching up: a journal that is empty by then fails, even though the
    // run may still go on.
    const caughtUp = run.caughtUp.promise.then(() => requireSteps(run, taskId));
    const closedFirst = `Canonical Run ${taskId} stream closed before replay caught up`;
    return waitForStream(run, ended, caughtUp, closedFirst);
  }
  await ended;
  // A playback that was closed on purpose hasn't failed.
  if (run.isJournal && !run.entry.controller.signal.aborted) requireSteps(run, taskId);
}

async function playbackRequest(taskId: string, { type, isJournal, start }: RunStream) {
  // Asks for what follows sequence 0, so that event 1 is included.
  if (isJournal)
    return { url: at('/runs/{runId}/stream', { runId: taskId }, { after_sequence: 0 }) };
  const cloud = await resolveCloudBaseUrl();
  const query = { delay_time: start.delay ?? 0 };
  if (type === 'share') {
    // Anybody with the link may watch, signed in or not.
    const { shareToken = '' } = start;
    return { url: cloud + at('/api/v1/chat/share/playback/{shareToken}', { shareToken }, query) };
  }
  const { token } = getAuthStore();
  // Without a token the header is left out altogether, rather than sent as "Bearer" with nothing
  // useful behind it.
  return {
    url: cloud + at('/api/v1/chat/steps/playback/{taskId}', { taskId }, query),
    extraHeaders: token ? { Authorization: `Bearer ${token}` } : undefined,
  };
}

function requireSteps({ stepCount }: RunStream, taskId: string): void {
  // A stream can close in good order and still have brought no step. Throwing here is what makes
  // replayTask() turn to the cloud.
  if (stepCount === 0) throw new Error(`Canonical Run ${taskId} contained no legacy UI events`);
}
