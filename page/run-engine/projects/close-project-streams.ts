/*
 * Drops what the page keeps open for one session: first its event connection and session stream,
 * then the stream, countdown and recorded state of each task in its chat, if it has one.
 */
import { closeSessionStream, closeTaskStream } from '../chat/stream/task-streams.ts';
import { forgetCountdown } from '../chat/task/plan-confirmation.ts';
import { forgetRecorded } from '../chat/task/recorded-tasks.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import type { ProjectRuntime } from './project-types.ts';

/** Ends whatever this page reads of the session. Its runs go on. */
export function closeProjectStreams({ id, chat }: ProjectRuntime): void {
  runEventIngressRegistry.disconnectProject(id);
  closeSessionStream(id);
  for (const taskId of Object.keys(chat?.getState().tasks ?? {})) {
    closeTaskStream(taskId);
    forgetCountdown(taskId);
    forgetRecorded(taskId);
  }
}
