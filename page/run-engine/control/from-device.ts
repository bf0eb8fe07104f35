import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { untilAnswered } from '../chat/stream/lost-answers.ts';
import { projectStore } from '../projects/project-store.ts';
import { getTaskRecord } from '../transcript/task-records.ts';
import { reopenSession } from './end-session.ts';
import { findQueued, keepWaiting, queueMessage } from './message-queue.ts';
import type { OutgoingMessage } from './outgoing-message.ts';
import { isSessionBusy } from './task-state.ts';

/** So long another device waits to hear whether its message was sent. */
const DECISION_MS = 2000;

interface DeviceMessage {
  /** The id that the message's task shall have. */
  requestId: string;
  commandId: string;
}

/**
 * Lets a message of another device wait with the others of its session, and tells whether it was its turn.
 * Fails with the agents' words when they need others.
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
  if (notice?.isFailure) throw new Error(notice.text);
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

interface DeviceReply {
  agent: string;
  reply: string;
  /** The question that was answered; without it, the one that has waited longest. */
  interactionId?: string;
  /** Sent twice, the same reply counts once. */
  requestId: string;
}

export async function replyFromDevice(
  projectId: string,
  { agent, reply, interactionId, requestId }: DeviceReply,
): Promise<void> {
  const { answer } = await untilAnswered(() =>
    localPost(at('/chat/{projectId}/human-reply', { projectId }), {
      agent,
      reply,
      ...(interactionId && { interaction_id: interactionId }),
      decision_request_id: requestId,
    }),
  );
  requireAccepted(answer);
}
