/** What an agent can really do here. */
export type Job =
  | { kind: 'look' }
  | { kind: 'command'; command: string }
  | { kind: 'browse'; address: string | null }
  | { kind: 'write'; file: string }
  /** A line that the user put into the plan, or a piece of thinking. */
  | { kind: 'think' };

export type AgentType = 'developer_agent' | 'browser_agent' | 'document_agent';

export interface PlannedTask {
  id: string;
  content: string;
  job: Job;
}

export interface Plan {
  title: string;
  summary: string;
  tasks: PlannedTask[];
}

/**
 * Adding a kind of job requires an entry here, or the type check fails. Thinking goes to the
 * document agent.
 */
export const AGENT_OF: Record<Job['kind'], AgentType> = {
  look: 'developer_agent',
  command: 'developer_agent',
  browse: 'browser_agent',
  write: 'document_agent',
  think: 'document_agent',
};

const TITLE_LENGTH = 50;
const FILE_NAME_LENGTH = 40;

/** Too short to know what is wanted. */
export function isUnclear(question: string): boolean {
  // `fix it` is unclear, but `fix app.ts` isn't, because the dot hints at something definite.
  // Other scripts pass, since some write whole sentences without spaces. An empty text isn't
  // unclear either: the last pattern needs a character.
  const words = question.trim().split(/\s+/);
  return (
    words.length < 3 &&
    !/[^\p{L}\p{N}\s]/u.test(question) &&
    /^[\p{Script=Latin}\s\d]+$/u.test(question)
  );
}

/** The plan that is made without a model: it follows what the user's words name. */
export function planFor(question: string, { canBrowse }: { canBrowse: boolean }): Plan {
  const title = titleOf(question);
  const tasks: Omit<PlannedTask, 'id'>[] = [
    { content: 'Look at the files in the folder', job: { kind: 'look' } },
  ];
  // Only a command in backticks after `run` or `execute` counts, and only the first one: "Run
  // `ls`" gives `ls`.
  const command = /\b(?:run|execute)\s+`([^`]+)`/i.exec(question)?.[1];
  if (command) tasks.push({ content: `Run ${command}`, job: { kind: 'command', command } });
  if (canBrowse) {
    // Stops at a space, bracket or quote, so an address in parentheses doesn't take the closing
    // one along.
    const address = /https?:\/\/[^\s)>"']+/i.exec(question)?.[0] ?? null;
    tasks.push({
      content: address ? `Open ${address}` : 'Show the task in the browser',
      job: { kind: 'browse', address },
    });
  }
  const file = `${fileNameOf(title)}.md`;
  tasks.push({ content: `Write ${file}`, job: { kind: 'write', file } });
  return {
    title,
    summary: question.trim(),
    tasks: tasks.map((task, index) => ({ id: `task-${index + 1}`, ...task })),
  };
}

/**
 * The kinds and fields named here are those that `readPlan` and `readJob` look for, so both sides
 * have to change together.
 */
export const PLANNING = `You plan the work of a small team on the user's computer.
Answer with one JSON object and nothing else:
{"question": "..."} when you must know something first, or
{"title": "...", "summary": "...", "tasks": [...]} with two to four tasks, each
{"content": "what is done", "kind": "look"} to list the folder,
{"content": "...", "kind": "command", "command": "..."} to run one shell command in the folder,
{"content": "...", "kind": "browse", "address": "https://..."} to open a page,
{"content": "...", "kind": "think"} to work something out, or
{"content": "...", "kind": "write", "file": "name.md"} to write the result; the last one writes it.`;

/** What a model planned, or wants to know first; neither when its answer is no plan. */
export function readPlan(answer: string | null): { plan?: Plan; question?: string } {
  if (!answer) return {};
  // Drops whatever a model wrote around the object. Without braces the slice is empty, parsing
  // throws, and the answer counts as no plan.
  const text = answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1);
  let plan: Record<string, unknown>;
  try {
    plan = JSON.parse(text);
  } catch {
    return {};
  }
  if (typeof plan.question === 'string' && !plan.tasks) return { question: plan.question };
  if (!Array.isArray(plan.tasks)) return {};
  // Ids follow the place in the answer, so a skipped entry leaves a gap: `task-1`, then `task-3`.
  const tasks = plan.tasks.flatMap((task, index): PlannedTask[] => {
    if (typeof task?.content !== 'string') return [];
    return [{ id: `task-${index + 1}`, content: task.content, job: readJob(task) }];
  });
  if (tasks.length === 0) return {};
  const title = titleOf(String(plan.title ?? tasks[0]?.content));
  return { plan: { title, summary: String(plan.summary ?? ''), tasks } };
}

/**
 * Whatever lacks its needed field or has an unknown kind becomes thinking, so a `command` without
 * a text runs nothing.
 */
function readJob(task: Record<string, unknown>): Job {
  if (task.kind === 'look') return { kind: 'look' };
  if (task.kind === 'command' && typeof task.command === 'string') {
    return { kind: 'command', command: task.command };
  }
  if (task.kind === 'browse') {
    // Other schemes and missing addresses become null, and the task remains a browsing one.
    const address = /^https?:\/\//i.test(String(task.address)) ? String(task.address) : null;
    return { kind: 'browse', address };
  }
  if (task.kind === 'write') {
    // Cuts off the last extension only: `report.final.md` becomes `report.final` and then
    // `report-final.md`.
    const [name = 'result'] = String(task.file ?? 'result.md').split(/\.[^.]*$/);
    return { kind: 'write', file: `${fileNameOf(name)}.md` };
  }
  return { kind: 'think' };
}

function titleOf(question: string): string {
  const [line = ''] = question.trim().split('\n');
  // The ellipsis counts too: 49 characters and the sign make 50.
  return line.length > TITLE_LENGTH ? `${line.slice(0, TITLE_LENGTH - 1).trimEnd()}…` : line;
}

/** Letters of every language stay; what a file system might misread doesn't. */
function fileNameOf(title: string): string {
  const words = title.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? ['result'];
  let name = (words[0] ?? '').slice(0, FILE_NAME_LENGTH);
  for (const word of words.slice(1)) {
    // The hyphen needs a place as well. After 30 characters a word of 9 still fits and makes 40;
    // one of 10 ends the name.
    if (name.length + word.length >= FILE_NAME_LENGTH) break;
    name += `-${word}`;
  }
  return name;
}
