import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { postReply, type Reply } from '../chat/task/replies.ts';
import { getTaskRecord } from '../chat/transcript/task-records.ts';
import { invalidateFollowUpCache } from '../follow-up-requests.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import { reopenSession } from './end-session.ts';
import { findQueued, keepWaiting, queueMessage } from './message-queue.ts';
import type { OutgoingMessage } from './outgoing-message.ts';
import { isSessionBusy } from './task-state.ts';

/** How long another device waits to learn whether its message was sent. */
const DECISION_MS = 2000;

interface DeviceMessage {
  /** The id for the message's task. */
  requestId: string;
  commandId: string;
}

/**
 * Queues another device's message in its session, and returns whether it was sent right away. Fails with the
 * agents' reason if the message must be rephrased.
 */
export async function sendFromDevice(
  message: OutgoingMessage,
  { requestId, commandId }: DeviceMessage,
): Promise<'queued' | 'sent'> {
  const { projectId } = message;
  const isBusy = isSessionBusy(projectId);
  if (!isBusy) reopenSession(projectId);
  await keepWaiting(message, requestId);
  const source = { source: 'remote_control', sourceCommandId: commandId } as const;
  await queueMessage(message, requestId, source);
  if (isBusy) return 'queued';
  const outcome = await untilTaken(projectId, requestId);
  const { notice } = getTaskRecord(requestId) ?? {};
  // It never began.
  if (notice) throw new Error(notice.text);
  return outcome;
}

function untilTaken(projectId: string, requestId: string): Promise<'queued' | 'sent'> {
  return new Promise((resolve) => {
    const end = (outcome: 'queued' | 'sent') => {
      clearTimeout(timer);
      stop();
      resolve(outcome);
    };
    const look = () => {
      if (!findQueued(projectId, requestId)) end('sent');
    };
    const timer = setTimeout(() => end('queued'), DECISION_MS);
    const stop = projectStore.subscribe(look);
    look();
  });
}

/** Call this when another device has given the backend messages that wait in the session. */
export function takeOverQueue(projectId: string): Promise<void> {
  invalidateFollowUpCache(projectId);
  return getProjectStore().reconcileQueuedMessages(projectId);
}

export async function replyFromDevice(projectId: string, reply: Reply): Promise<void> {
  requireAccepted(await postReply(projectId, reply));
}
