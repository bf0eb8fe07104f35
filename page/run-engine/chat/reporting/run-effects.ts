/*
 * Carries out what a run's steps cause beyond the screen: names, history records, reports and the
 * work at the run's end. actOnStep finds the effect in a table by the step's name, awaits it and
 * logs its failure. Some effects use the step's data, while saveSummary takes the name and the
 * tokens from the task's transcript.
 */
import type { StepName } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { cancelFollowUpRequest } from '../../follow-up-requests.ts';
import { reportRun } from '../../reports.ts';
import { getProjects } from '../neighbours.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';
import type { Given, RunStep } from '../transcript/run-step.ts';
import { reportExecutionStatus } from './execution-report.ts';
import { nameProject } from './project-name.ts';
import { afterEnd, afterFailure, uploadTaskLog } from './run-end.ts';
import { deleteUnstartedTask, saveSummary, updateHistory } from './run-history.ts';

type News = Pick<RunStep, 'step' | 'data'>;

type Effects = {
  [Name in StepName]?: (task: RecordedTask, data: Given<Name>, news: News) => unknown;
};

/**
 * What this page does when a step arrives, apart from showing it. None of it happens when a session is
 * opened.
 */
const effects: Effects = {
  project_metadata(task, { summary_task, project_name, project_summary }) {
    // 'Note apps|Compare them' gives the head 'Note apps' and the summary 'Compare them'. Further
    // bars stay in the summary, because the rest is joined with them again.
    const [head = '', ...rest] = summary_task?.trim().split('|') ?? [];
    const name = nameProject(task, project_name || head);
    if (!name) return;
    updateHistory(task.taskId, {
      project_name: name,
      summary: (project_summary || rest.join('|')).trim(),
      tokens: task.transcript.task.tokens,
    });
  },
  to_sub_tasks: (task) => saveSummary(task),
  deactivate_agent: (task) => saveSummary(task),

  write_file: ({ projectId }) => reportRun('fileWritten', { projectId }),

  remove_task(_task, { task_id, project_id }) {
    const queue = getProjects().getProjectById(project_id ?? '')?.queuedMessages ?? [];
    // A task that has already left the session's queue keeps its record and its history.
    if (!project_id || !task_id || !queue.some((message) => message.task_id === task_id)) return;
    getProjects().removeQueuedMessage(project_id, task_id);
    deleteUnstartedTask(task_id);
    // The backend may have dropped it already.
    cancelFollowUpRequest(project_id, task_id).catch(() => {});
  },

  context_too_long: ({ taskId }) => uploadTaskLog(taskId),

  wait_confirm: (task) => reportExecutionStatus(task, 'completed'),
  end: (task, _data, { data }) => afterEnd(task, data),
  error: (task, { message, retryable }, { data }) =>
    afterFailure(task, message || (typeof data === 'string' ? data : ''), retryable === true),
};

type AnyEffect = (task: RecordedTask, data: object, news: News) => unknown;

/** Never fails: the run goes on all the same. */
export async function actOnStep(task: RecordedTask, news: News): Promise<void> {
  // Without the check for own properties, a step named 'constructor' would find the function that
  // objects inherit.
  if (!Object.hasOwn(effects, news.step)) return;
  const act = effects[news.step as StepName] as AnyEffect;
  try {
    // Awaited so that the rejection of an asynchronous effect is caught below too.
    await act(task, asRecord(news.data), news);
  } catch (error) {
    console.error(`Failed to act on step ${news.step} of task ${task.taskId}:`, error);
  }
}
