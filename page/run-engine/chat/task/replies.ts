import { generateId } from '#page/foundation/ids.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';

export interface Reply {
  agent: string;
  text: string;
  /** The question that is answered; without it, the one that has waited longest. */
  interactionId?: string;
  /** Keeps a repeated request from counting twice. */
  requestId?: string;
}

/** Gives the agents an answer in words. */
export function postReply(projectId: string, reply: Reply) {
  const { agent, text, interactionId, requestId } = reply;
  return localPost(at('/chat/{projectId}/human-reply', { projectId }), {
    agent,
    reply: text,
    ...(interactionId && { interaction_id: interactionId }),
    decision_request_id: requestId ?? `desktop-reply:${interactionId ?? generateId()}`,
  });
}

/** Writes the answer down, so that the task shows it. Replaces an earlier one to the same question. */
export function keepAnswer(
  taskId: string,
  askId: string,
  text: string,
  more: { isUnsent?: true } = {},
): Promise<void> {
  const answers = getTaskRecord(taskId)?.answers ?? [];
  const known = answers.find((answer) => answer.askId === askId);
  const answer = { askId, text, at: known?.at ?? Date.now(), ...more };
  return changeTaskRecord(taskId, {
    answers: known ? answers.map((one) => (one === known ? answer : one)) : [...answers, answer],
  });
}
