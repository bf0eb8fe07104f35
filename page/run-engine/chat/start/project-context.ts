/*
 * Turns the earlier tasks of a session into one text of limited length. Each task becomes a
 * numbered block of request, trigger, answers and result, and latestPart fits the newest blocks
 * into the limit. Texts from messages pass through collapse first, so the line breaks in the
 * result are those set here.
 */
import { splitTriggerContext } from '#api/trigger-context.ts';
import { tasksOfProject } from '../neighbours.ts';
import { splitSummary } from '../task/task.ts';
import type { ChatTask } from '../task/task-types.ts';

const MAX_RUNS = 8;
const MAX_LENGTH = 24_000;
const SEPARATOR = '\n\n';
/** A call to an automation can have a million characters. */
const MAX_TRIGGER_LENGTH = 2000;

/** Summarises the session's earlier runs for the agents. */
export function buildProjectContext(projectId: string, currentTaskId?: string): string | undefined {
  // Runs are numbered before the cut to MAX_RUNS, so of ten runs the last eight keep the numbers 3
  // to 10. A run with neither request nor result gets no number.
  const runs = tasksOfProject(projectId)
    .filter(([taskId]) => taskId !== currentTaskId)
    .map(([, task]) => ({
      isRecording: task.type === 'share',
      ...requestOf(task),
      answers: answersIn(task),
      result: taskResultText(task),
    }))
    .filter(({ request, result }) => request || result)
    .map(({ isRecording, request, trigger, answers, result }, index) => {
      const text = [
        `Run ${index + 1}${isRecording ? " (a shared recording, not this user's)" : ''}:`,
        request && `User request: ${request}`,
        trigger && `Trigger context: ${trigger}`,
        ...answers,
        result && `Result: ${result}`,
      ]
        .filter(Boolean)
        .join('\n');
      return { text, hasForeignWords: isRecording || trigger !== '' };
    })
    .slice(-MAX_RUNS);
  return latestPart(runs) || undefined;
}

/**
 * Fills the room from the newest run backwards. With three runs of 10,000 characters, the room
 * shrinks from 24,000 to 13,998 and 3,996, so the oldest run is cut to 3,996 and the total is
 * exactly 24,000.
 */
function latestPart(runs: { text: string; hasForeignWords: boolean }[]): string {
  const parts: string[] = [];
  let room = MAX_LENGTH;
  for (const { text, hasForeignWords } of runs.toReversed()) {
    // Needed at zero too, since slice(-0) would return the whole text.
    if (room <= 0) break;
    // The beginning of a run says whose words follow.
    parts.unshift(hasForeignWords ? text.slice(0, room) : text.slice(-room));
    room -= text.length + SEPARATOR.length;
  }
  return parts.join(SEPARATOR);
}

/** `trigger` is what started an automation. Strangers may have written it. */
function requestOf({ messages }: ChatTask): { request: string; trigger: string } {
  const asked = messages.find(({ role, content }) => role === 'user' && content)?.content ?? '';
  const { own, context } = splitTriggerContext(asked);
  // The trigger is cut after collapsing, so runs of whitespace don't use up its limit.
  return { request: collapse(own), trigger: collapse(context).slice(0, MAX_TRIGGER_LENGTH) };
}

/** What the agents asked, and the user said. */
function answersIn({ messages }: ChatTask): string[] {
  return messages.flatMap(({ role, content }, index) => {
    // Only the message directly before counts as the question; for the first message there is
    // none.
    const ask = messages[index - 1];
    if (role !== 'user' || ask?.step !== 'ask') return [];
    return [`Agent asked: ${collapse(ask.content)}`, `User answered: ${collapse(content)}`];
  });
}

/**
 * Tries the summary, then the task's name, the last end message and finally the last words of an
 * agent.
 */
function taskResultText({ summaryTask, messages }: ChatTask): string {
  const { name, summary } = splitSummary(summaryTask);
  const summarized = collapse(summary || name);
  if (summarized) return summarized;
  const end = messages.findLast(({ step, content }) => step === 'end' && content);
  // Removes closed summary blocks but keeps the text of one that never closes. Matching to the end
  // of the text in that case spares a new scan from every further opening tag.
  const answer = collapse(
    end?.content.replace(/<summary>.*?(<\/summary>|$)/gs, (text, end) => (end ? '' : text)),
  );
  if (answer) return answer;
  return collapse(messages.findLast(({ role, content }) => role === 'agent' && content)?.content);
}

/**
 * Folding line breaks into spaces keeps a message from starting a line that looks like the heading
 * of another run.
 */
function collapse(text = ''): string {
  return text.replace(/\s+/g, ' ').trim();
}
