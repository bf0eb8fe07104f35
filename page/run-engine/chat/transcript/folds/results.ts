/*
 * Brings what a run yields into its task: answers without a plan, notices, found files, and the
 * end, by an answer or an error. Both ends go through closeTask, which finishes the task, and then
 * add their message. The end message carries a file list made by outputFilesOf. Steps about files
 * may still come after it, so withOutput makes the list anew and writes it into that message.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import { mergeTaskFiles } from '../../files/answer-files.ts';
import { type FoundFiles, readAssetRef, readManifest } from '../../files/changed-files.ts';
import { withNewest } from '../../task/growing-lists.ts';
import { isStoppedSummary } from '../../task/history-status.ts';
import { changeAt, changeById, closeSubtasks, holdsSubtask } from '../../task/subtasks.ts';
import { getTaskElapsedMs } from '../../task/task.ts';
import type {
  AgentLogEntry,
  ChatTask,
  SubtaskStatus,
  TaskAgent,
  TaskFileEntry,
} from '../../task/task-types.ts';
import type { Folds } from '../run-step.ts';
import { answeredBy, saidBy } from './messages.ts';
import { hasNotes } from './plan.ts';
import { endStepText } from './step-text.ts';
import { logEntry } from './tools.ts';

/** Of the context, in characters. */
const DEFAULT_MAX_LENGTH = 100_000;

export const resultFolds: Folds<
  | 'wait_confirm'
  | 'notice'
  | 'artifact_manifest'
  | 'artifact_uploaded'
  | 'end'
  | 'error'
  | 'context_too_long'
  | 'sync'
  | 'add_task'
  | 'remove_task'
> = {
  /** The agents answered without a plan. */
  wait_confirm({ messages }, { question, content }, step) {
    // The question is added only while the task has no message of the user. The suffix on its key
    // keeps its id apart from that of the answer.
    const isAsked = question && !messages.some(({ role }) => role === 'user');
    const asked = isAsked ? [answeredBy({ ...step, key: `${step.key}/question` }, question)] : [];
    const answer = saidBy(step, content ?? '', { step: 'wait_confirm', isConfirm: false });
    return {
      hasWaitConfirm: true,
      isPending: false,
      streamingDecomposeText: '',
      messages: [...messages, ...asked, answer],
    };
  },

  notice(task, { process_task_id: subtaskId, notice }, step) {
    const { taskAssigning, messages, cotList } = task;
    const text = notice ?? '';
    // A notice without a subtask goes to cotList each time, but the card is added just once.
    if (!subtaskId) {
      return {
        cotList: [...cotList, text],
        ...(!hasNotes(task) && {
          messages: [...messages, saidBy(step, '', { step: 'notice_card' })],
        }),
      };
    }
    // The log is shared by all subtasks of the agent, so the same text counts as a repeat only for
    // the same subtask.
    const isSameNotice = (data: AgentLogEntry['data']) =>
      data.notice === text && data.process_task_id === subtaskId;
    const entry = {
      toolkitId: step.key,
      toolkitName: 'notice',
      toolkitMethods: '',
      message: text,
      toolkitStatus: 'running' as const,
    };
    const index = taskAssigning.findIndex((agent) => holdsSubtask(agent, subtaskId));
    // An agent may have to wait for the same thing before each of its steps. One line says it, always the last.
    return {
      taskAssigning: changeAt(taskAssigning, index, ({ log, tasks }) => ({
        log: withNewest(
          log,
          logEntry(step),
          ({ step, data }) => step === 'notice' && isSameNotice(data),
        ),
        tasks: changeById(tasks, subtaskId, ({ toolkits = [] }) => ({
          toolkits: withNewest(
            toolkits,
            entry,
            ({ toolkitName, message }) => toolkitName === 'notice' && message === text,
          ),
        })),
      })),
    };
  },

  artifact_manifest: (task, data) => ({
    ...withFoundFiles(task, readManifest(data)),
    artifactManifestFinalized: true,
  }),

  artifact_uploaded(task, { artifact_id, asset_ref }) {
    const assetRef = readAssetRef(asset_ref);
    if (!artifact_id || !assetRef) return {};
    return withOutput(task, {
      artifactManifestFiles: task.artifactManifestFiles?.map((file) =>
        file.artifactId === artifact_id ? { ...file, assetRef } : file,
      ),
    });
  },

  end(task, data, step) {
    const text = endStepText(step.data);
    const { tokens } = data as { tokens?: number };
    const message = saidBy(step, composeEndMessage(text, task.taskAssigning), {
      step: 'end',
      isConfirm: false,
      fileList: outputFilesOf(task),
    });
    // Tokens counted step by step come first; the number in the step is used when that count is 0.
    return {
      ...closeTask(task, step.at),
      tokens: task.tokens || tokens || 0,
      durableRunStatus: isStoppedSummary(text) ? 'stopped' : 'completed',
      messages: [...task.messages, message],
    };
  },

  error(task, { message, settings }, step) {
    // The data may be a bare text, which is then the reason. With neither, the user reads a
    // general one.
    const given = message || (typeof step.data === 'string' ? step.data : '');
    const reason = given || translate('chat.request-processing-error');
    // Subtasks that are still open end as failed here, not as skipped, which is the default of
    // closeTask.
    return {
      ...closeTask(task, step.at, 'failed'),
      durableRunStatus: 'failed',
      messages: [
        ...task.messages,
        saidBy(step, translate('chat.error-message', { message: reason }), {
          isFailure: true,
          ...(settings === 'models' && { settings }),
        }),
      ],
    };
  },

  // The task pauses but isn't finished, so later steps are still folded into it. A missing limit
  // is taken as 100,000.
  context_too_long: (_task, { current_length = 0, max_length = DEFAULT_MAX_LENGTH }) => ({
    isContextExceeded: true,
    contextLengths: { current: current_length, max: max_length },
    status: 'pause',
  }),

  sync: () => ({}),
  add_task: () => ({}),
  remove_task: () => ({}),
};

/** Ends the task: nothing in it runs or waits for the user any more. */
export function closeTask(
  task: ChatTask,
  at: number,
  openSubtasks: SubtaskStatus = 'skipped',
): Partial<ChatTask> {
  // The elapsed time is worked out from the task as given, while its taskTime is still set.
  // Setting taskTime to 0 beforehand would lose the start.
  return {
    taskRunning: closeSubtasks(task.taskRunning, openSubtasks),
    taskAssigning: task.taskAssigning.map((agent) => ({
      ...agent,
      tasks: closeSubtasks(agent.tasks, openSubtasks),
    })),
    status: 'finished',
    isPending: false,
    // Of a plan that nobody carried out.
    streamingDecomposeText: '',
    activeAsk: '',
    askList: [],
    elapsed: getTaskElapsedMs(task, at),
    taskTime: 0,
  };
}

/** The answer, else what the agents reported. */
function composeEndMessage(text: string, agents: TaskAgent[]): string {
  return text.trim() ? shownAnswer(text) : formatSubtaskReports(agents);
}

/** What the user reads of a task's final text: the summary, if it has one. */
export function shownAnswer(text: string): string {
  if (isStoppedSummary(text)) return translate('chat.task-stopped');
  // That of "details" is only the heading of something folded.
  const [, summary = '', end] =
    text.match(/<summary>(?<!<details[^>]*>\s*<summary>)(.*?)(<\/summary>|$)/s) ?? [];
  // If "Done" stands between the summary tags and more text follows, only "Done" is shown. While
  // the closing tag is missing, the match runs to the end of the text and end is empty, so the
  // whole text is shown, as it is without a summary.
  return end ? summary : text;
}

function formatSubtaskReports(agents: TaskAgent[]): string {
  // White space, line breaks included, shrinks to single blanks, so a report takes one line under
  // its heading. Empty reports drop out.
  const reports = agents
    .flatMap(({ tasks }) => tasks)
    .map(({ report = '' }) => report.replace(/\s+/g, ' ').trim())
    .filter(Boolean);
  if (reports.length === 1) return reports.join();
  // Numbers follow the reports, not the subtasks: if the second of three subtasks has none, the
  // third gets number 2.
  return reports
    .map(
      (report, index) =>
        `**${translate('chat.subtask-number', { number: index + 1 })}**\n${report}`,
    )
    .join('\n\n');
}

/** The files that the agents reported, perhaps at every change, and those that the backend found. */
function outputFilesOf({ taskAssigning, artifactManifestFiles = [] }: ChatTask) {
  const subtasks = taskAssigning.flatMap(({ tasks }) => tasks);
  const written = subtasks.flatMap(({ fileList = [] }): TaskFileEntry[] => fileList);
  return mergeTaskFiles([...written, ...artifactManifestFiles]);
}

export function withFoundFiles(
  task: ChatTask,
  { files, deletedCount, scanStatus, truncated }: FoundFiles,
): Partial<ChatTask> {
  return withOutput(task, {
    artifactManifestFiles: files,
    artifactManifestDeletedCount: deletedCount,
    artifactManifestScanStatus: scanStatus,
    artifactManifestTruncated: truncated,
  });
}

/** Files may be looked up, and uploaded, after the answer that lists them. */
function withOutput(task: ChatTask, change: Partial<ChatTask>): Partial<ChatTask> {
  // The change is laid over the task first, or the list would be made from the files as they were
  // before it.
  const fileList = outputFilesOf({ ...task, ...change });
  // A task that hasn't ended has no such message yet; its list is made when the end comes.
  const messages = task.messages.map((message) =>
    message.step === 'end' ? { ...message, fileList } : message,
  );
  return { ...change, messages };
}
