import {
  type EventStreamOptions,
  localEventStream,
} from '#page/foundation/requests/event-stream.ts';
import { type RunStream, releaseStream } from './run-stream.ts';
import { streamHandlers } from './stream-handlers.ts';
import { closeTaskStream, keepSessionStream, taskStreams } from './task-streams.ts';

type StreamRequest = Pick<EventStreamOptions, 'url' | 'method' | 'body' | 'extraHeaders'>;

/** Gives a promise that settles when the stream is over. */
export function openStream(run: RunStream, request: StreamRequest): Promise<void> {
  const { taskId, entry } = run;
  if (taskStreams.has(taskId)) {
    // It would feed the task too, or a store that nobody shows any more.
    console.log(`Task ${taskId} already has an active SSE connection, aborting old one`);
    closeTaskStream(taskId);
  }
  taskStreams.set(taskId, entry);
  const { signal } = entry.controller;
  const ended = localEventStream({ ...request, signal, ...streamHandlers(run) });
  if (run.projectId && !run.type) keepSessionStream(run.projectId, entry, ended);
  return ended;
}

/** Waits until the stream has come so far, and leaves it open. One that ends before has failed. */
export async function waitForStream(
  run: RunStream,
  ended: Promise<void>,
  milestone: Promise<void>,
  closedFirst: string,
): Promise<void> {
  const { taskId, entry } = run;
  const { controller } = entry;
  const endedFirst = ended.then(() => {
    // Who ended it on purpose is told of no failure.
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
