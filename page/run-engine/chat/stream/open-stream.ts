import {
  type EventStreamOptions,
  localEventStream,
} from '#page/foundation/requests/event-stream.ts';
import { type RunStream, releaseStream } from './run-stream.ts';
import { streamHandlers } from './stream-handlers.ts';
import { closeTaskStream, keepSessionStream, taskStreams } from './task-streams.ts';

type StreamRequest = Pick<EventStreamOptions, 'url' | 'method' | 'body' | 'extraHeaders'>;

/** Returns a promise that settles when the stream ends. */
export function openStream(run: RunStream, request: StreamRequest): Promise<void> {
  const { taskId, entry } = run;
  if (taskStreams.has(taskId)) {
    // The old stream would add steps to the same task, or to a store that is no longer shown.
    console.log(`Task ${taskId} already has an active SSE connection, aborting old one`);
    closeTaskStream(taskId);
  }
  taskStreams.set(taskId, entry);
  const { signal } = entry.controller;
  const ended = localEventStream({ ...request, signal, ...streamHandlers(run) });
  if (run.projectId && !run.type) keepSessionStream(run.projectId, entry, ended);
  return ended;
}

/** Waits for the milestone and leaves the stream open. Rejects if the stream ends first. */
export async function waitForStream(
  run: RunStream,
  ended: Promise<void>,
  milestone: Promise<void>,
  closedFirst: string,
): Promise<void> {
  const { taskId, entry } = run;
  const { controller } = entry;
  const endedFirst = ended.then(() => {
    // It may have been closed on purpose.
    if (!controller.signal.aborted) throw new Error(closedFirst);
  });
  try {
    await Promise.race([milestone, endedFirst]);
  } catch (error) {
    controller.abort();
    releaseStream(run);
    await ended.catch(() => {});
    throw error;
  }
  ended.catch((error) => console.error(`SSE stream failed for task ${taskId}:`, error));
}
