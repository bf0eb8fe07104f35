import { translate } from '#page/foundation/texts/translation.ts';
import { keepAnswer, postReply } from '../chat/task/replies.ts';
import type { ChatMessage } from '../chat/task/task-types.ts';
import { changeTaskRecord, getTaskRecord } from '../chat/transcript/task-records.ts';
import { Refusal } from './refusal.ts';

/** A question gets one answer. */
const questionsBeingAnswered = new Set<string>();

export function isBeingAnswered(taskId: string, ask: ChatMessage): boolean {
  return questionsBeingAnswered.has(keyOf(taskId, ask));
}

/** Questions without an id of their own are only numbered within their task. */
function keyOf(taskId: string, { id }: ChatMessage): string {
  return `${taskId}/${id}`;
}

/** Answers the task's question in words. The answer shows at once, and disappears again if it is refused. */
export async function answerQuestion(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
  text: string,
): Promise<void> {
  if (isBeingAnswered(taskId, ask)) return;
  questionsBeingAnswered.add(keyOf(taskId, ask));
  try {
    await keepAnswer(taskId, ask.id, text, { isUnsent: true });
    await sendReply(projectId, taskId, ask, text);
  } finally {
    questionsBeingAnswered.delete(keyOf(taskId, ask));
  }
}

async function sendReply(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
  text: string,
): Promise<void> {
  try {
    const answer = await postReply(projectId, {
      agent: ask.agent_name ?? '',
      text,
      interactionId: ask.interaction?.interaction_id,
    });
    if (answer.code !== 1) {
      void keepAnswer(taskId, ask.id, text);
      return;
    }
    void keepAnswer(taskId, ask.id, '');
    throw new Error(answer.text || translate('chat.no-longer-waiting'));
  } catch (error) {
    const answers = getTaskRecord(taskId)?.answers ?? [];
    // An empty answer stays: it marks a question that is no longer open.
    const left = answers.filter(({ askId, text: given }) => askId !== ask.id || !given);
    void changeTaskRecord(taskId, { answers: left });
    throw new Refusal(error, translate('chat.reply-failed'));
  }
}

/** Shows the answer with its question, and then the next question. */
export function recordAnswer(taskId: string, interactionId: string, answer = ''): void {
  void keepAnswer(taskId, `ask:${interactionId}`, answer);
}
