/*
 * Finishes a task when the backend says that the run has ended. The closing message and the final
 * state are set at once, so the user doesn't wait for the file lookup, and the files are added to
 * that message afterwards. For a live run it also updates the history, sends usage events and
 * browser snapshots, and uploads files and the log. The stream is released before any of the slow
 * work, which is why the later parts go by the captured store and taskId.
 */
import type { StepData } from '#api/run-stream.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { trackTaskCompleted, trackTaskStopped } from '#page/foundation/usage-events.ts';
import { taskElapsedMs } from '../../events/index.ts';
import type { RunStep } from '../../transcript/run-step.ts';
import { fetchTaskArtifactChanges } from '../files/artifacts.ts';
import { extractAnswerFiles, mergeTaskFileLists } from '../files/task-files.ts';
import { uploadFilesOfTask } from '../files/task-uploads.ts';
import { getProjects } from '../neighbours.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { uploadTaskLog } from '../reporting/task-log-upload.ts';
import { classifyTaskCategory } from '../reporting/usage-categories.ts';
import { hasMcpTools, ownWorkers } from '../start/run-workers.ts';
import {
  isLive,
  type RunStream,
  releaseStream,
  taskOf,
  updateHistory,
  updateTaskOf,
} from '../stream/run-stream.ts';
import { TASK_STOPPED_SUMMARY } from '../task/run-status.ts';
import { changeById, closeSubtasks } from '../task/subtasks.ts';
import { agentMessage, splitSummary } from '../task/task.ts';
import type { ChatTask, TaskAgent, TaskFileEntry } from '../task/task-types.ts';
import { nameProject } from './project-name.ts';
import { endStepText, truncateSummary } from './step-text.ts';

type EndData = Partial<Exclude<StepData['end'], string>>;

export async function end(run: RunStream, { tokens }: EndData, { data }: RunStep): Promise<void> {
  // The stream may continue with another task while this one's files are being looked up.
  const { store, taskId, projectId } = run;
  // Decided once at the start, so that every part below agrees on it, even after the stream has
  // been released.
  const isNews = isLive(run);
  const text = endStepText(data);
  const isStopped = text.startsWith(TASK_STOPPED_SUMMARY);
  const message = agentMessage(composeEndMessage(text, taskOf(run)?.taskAssigning ?? []), {
    step: 'end',
    isConfirm: false,
    fileList: [],
  });
  // The counted tokens win over the step's number: with 1200 counted and 1500 given, 1200 stays,
  // and 1500 is used only if the count is 0. Waiting questions are dropped, as nobody is left to
  // receive an answer.
  updateTaskOf(run, (task) => ({
    ...(isNews && closeSubtasks(task, 'skipped')),
    tokens: task.tokens || tokens || 0,
    durableRunStatus: isStopped ? 'stopped' : 'completed',
    messages: [...task.messages, message],
    isPending: false,
    activeAsk: '',
    askList: [],
    status: 'finished',
    elapsed: playbackTime(run) ?? taskElapsedMs(task),
    taskTime: 0,
  }));
  releaseStream(run);
  const ended = taskOf(run);
  // The task may have been removed in the meantime, and then there is nothing to report.
  if (!ended) return;
  if (isNews) recordEnd(run, ended, text, isStopped);

  const fileList = await findOutputFiles(run, ended, message.content);
  // The message is found by its id, because others may have been added during the lookup.
  store.getState().updateTask(taskId, ({ messages }) => ({
    messages: changeById(messages, message.id, () => ({ fileList })),
  }));
  await reportExecutionStatus(store, projectId, taskId, 'completed');
  if (!isNews) return;
  await uploadFilesOfTask(taskId, projectId, ended);
  await uploadTaskLog(taskId);
}

/** Uses the summary, the whole answer or the agents' reports, in that order. */
function composeEndMessage(text: string, agents: TaskAgent[]): string {
  // The s flag lets the summary span several lines. Only the first pair of tags counts, and an
  // empty one gives an empty message and no fallback.
  const summary = text.match(/<summary>(.*?)<\/summary>/s)?.[1];
  if (summary !== undefined) return summary;
  return text.trim() ? text : formatSubtaskReports(agents);
}

function formatSubtaskReports(agents: TaskAgent[]): string {
  // Line breaks and repeated spaces become single spaces, and subtasks without a report drop out
  // before numbering. Of three subtasks with an empty second report, the others are headed 1 and
  // 2.
  const reports = agents
    .flatMap(({ tasks }) => tasks)
    .map(({ report = '' }) => report.replace(/\s+/g, ' ').trim())
    .filter(Boolean);
  // A single report needs no heading.
  if (reports.length === 1) return reports.join();
  return reports.map((report, index) => `**Subtask ${index + 1}**\n${report}`).join('\n\n');
}

/** How long the original run took. */
function playbackTime({ type, firstStepAt, lastStepAt }: RunStream): number | undefined {
  // For live runs, and playbacks without timestamps, the caller falls back to taskElapsedMs.
  if (!type || firstStepAt === undefined || lastStepAt === undefined) return undefined;
  // Keeps the duration from going negative if the recorded times are out of order.
  return Math.max(0, lastStepAt - firstStepAt);
}

function recordEnd(run: RunStream, task: ChatTask, text: string, isStopped: boolean): void {
  const { projectId } = run;
  const { name: title, summary } = splitSummary(task.summaryTask);
  const name = nameProject(run, title);
  // An empty name is left out so that it doesn't replace the stored one. The end text is preferred
  // as the summary, and the agents' summary is used only when it is empty.
  updateHistory(run, {
    ...(name && { project_name: name }),
    summary: truncateSummary(text || summary),
    status: isStopped ? 1 : 2,
    tokens: task.tokens,
  });

  const projectName = (projectId && getProjects().getProjectById(projectId)?.name) || '';
  const outcome = {
    session_mode: task.sessionMode,
    agent_count: task.taskAssigning.length,
    has_mcp: hasMcpTools(ownWorkers()),
    duration_seconds: Math.round((Date.now() - task.createdAt) / 1000),
    tokens: task.tokens,
    task_category: classifyTaskCategory(`${projectName} ${task.summaryTask}`),
  };
  if (isStopped) trackTaskStopped({ stop_reason: 'user_requested', ...outcome });
  else trackTaskCompleted(outcome);

  // The snapshots are sent side by side without being awaited, and one that fails is logged
  // without holding up the others.
  for (const snapshot of task.snapshotsTemp) {
    cloudPost('/api/v1/chat/snapshots', snapshot).catch((error) =>
      console.error('Failed to keep a browser snapshot:', error),
    );
  }
}

async function findOutputFiles(
  run: RunStream,
  task: ChatTask,
  answer: string,
): Promise<TaskFileEntry[]> {
  const { store, taskId, projectId } = run;
  const subtasks = task.taskAssigning.flatMap(({ tasks }) => tasks);
  const written = subtasks.flatMap(({ fileList = [] }) => fileList);
  // Looks in three places and stops at the first that applies: the finalized manifest, the
  // canonical changes from the backend, and last the files named in the answer. The files that the
  // subtasks list are merged in each time.
  if (task.artifactManifestFinalized) {
    return mergeTaskFileLists(written, task.artifactManifestFiles ?? []);
  }
  const changes = await fetchTaskArtifactChanges(taskId, projectId);
  if (changes.canonical) {
    store.getState().updateTask(taskId, {
      artifactManifestScanStatus: changes.scanStatus ?? 'complete',
      artifactManifestTruncated: changes.truncated,
    });
    return mergeTaskFileLists(written, changes.files);
  }
  // The lookup goes on with an empty base URL if the local backend's address can't be found.
  const backendUrl = await resolveLocalBaseUrl().catch(() => '');
  const named = extractAnswerFiles(answer, projectId, getAuthStore().email, backendUrl);
  return mergeTaskFileLists(written, named);
}
