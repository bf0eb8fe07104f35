import { tasksOfProject } from '../neighbours.ts';
import { splitSummary } from '../task/task.ts';
import type { ChatTask } from '../task/task-types.ts';

const MAX_RUNS = 8;
const MAX_LENGTH = 24_000;

/** Summarises the session's earlier runs for the agents. */
export function buildProjectContext(projectId: string, currentTaskId?: string): string | undefined {
  const runs = tasksOfProject(projectId)
    .filter(([taskId]) => taskId !== currentTaskId)
    .map(([, task]) => ({
      request: requestOf(task),
      answers: answersIn(task),
      result: taskResultText(task),
    }))
    .filter(({ request, result }) => request || result)
    .map(({ request, answers, result }, index) =>
      [
        `Run ${index + 1}:`,
        request && `User request: ${request}`,
        ...answers,
        result && `Result: ${result}`,
      ]
        .filter(Boolean)
        .join('\n'),
    );
  return runs.slice(-MAX_RUNS).join('\n\n').slice(-MAX_LENGTH) || undefined;
}

function requestOf({ messages }: ChatTask): string {
  return collapse(messages.find(({ role, content }) => role === 'user' && content)?.content);
}

/** What the agents asked, and the user said. */
function answersIn({ messages }: ChatTask): string[] {
  return messages.flatMap(({ role, content }, index) => {
    const ask = messages[index - 1];
    if (role !== 'user' || ask?.step !== 'ask') return [];
    return [`Agent asked: ${collapse(ask.content)}`, `User answered: ${collapse(content)}`];
  });
}

function taskResultText({ summaryTask, messages }: ChatTask): string {
  const { name, summary } = splitSummary(summaryTask);
  const summarized = collapse(summary || name);
  if (summarized) return summarized;
  const end = messages.findLast(({ step, content }) => step === 'end' && content);
  const answer = collapse(
    end?.content.replace(/<summary>.*?(<\/summary>|$)/gs, (text, end) => (end ? '' : text)),
  );
  if (answer) return answer;
  return collapse(messages.findLast(({ role, content }) => role === 'agent' && content)?.content);
}

function collapse(text = ''): string {
  return text.replace(/\s+/g, ' ').trim();
}
