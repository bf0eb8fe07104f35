import type { RunEvent } from '#api/run-stream.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { keepAnswer, postReply } from '../chat/task/replies.ts';
import type { ChatMessage } from '../chat/task/task-types.ts';
import { changeTaskRecord, getTaskRecord } from '../chat/transcript/task-records.ts';
import { INTERACTION_STATUS_MAP } from '../events/event-types.ts';
import { journalAfter, lastReadSequence, readJournalPage } from '../events/run-journals.ts';
import { asRecord } from '../json-value.ts';
import { Refusal } from './refusal.ts';

/** The journal is a moment behind the answer. */
const TOLD_AFTER_MS = 300;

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
  const id = ask.interaction?.interaction_id;
  try {
    const reply = { agent: ask.agent_name ?? '', text, interactionId: id };
    const answer = await postReply(projectId, reply);
    // The backend also refuses an answer that it already has: a first try may have arrived although
    // its response was lost.
    if (answer.code !== 1 || (id && (await findAnswerInJournal(taskId, id)))) {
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

/**
 * Looks up the question's answer in the journal. Browsers also repeat a request whose connection broke, and
 * then the page only learns that the second one was refused.
 */
export async function findAnswerInJournal(
  runId: string,
  id: string,
): Promise<RunEvent['payload'] | undefined> {
  await new Promise((resolve) => setTimeout(resolve, TOLD_AFTER_MS));
  const unread = await readJournalPage(runId, lastReadSequence(runId)).catch(() => null);
  return [...journalAfter(runId, 0), ...(unread?.events ?? [])].find(
    ({ event_type, payload }) =>
      INTERACTION_STATUS_MAP.get(event_type) === 'resolved' &&
      asRecord(payload).interaction_id === id,
  )?.payload;
}

/** Shows the answer with its question, and then the next question. */
export function recordAnswer(taskId: string, interactionId: string, answer = ''): void {
  void keepAnswer(taskId, `ask:${interactionId}`, answer);
}
