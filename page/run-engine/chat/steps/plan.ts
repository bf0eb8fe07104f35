/*
 * Shows the agents' plan while it is being written and then as a list of subtasks that the user
 * can confirm. Streamed text gathers in a buffer outside the store and reaches it through a timer,
 * until to_sub_tasks drops the buffer and puts the finished plan in its place. Names and summaries
 * for the session's history record are taken from the same steps.
 */
import { isLive, type RunStream, taskOf, updateHistory } from '../stream/run-stream.ts';
import { armAutoConfirm, findPlanMessage, reopenPlan } from '../task/plan-confirmation.ts';
import { agentMessage, splitSummary } from '../task/task.ts';
import {
  forgetPlanText,
  planTextBuffers,
  planTextFlushTimers,
  ttftRecords,
} from '../task/task-registries.ts';
import type { Subtask } from '../task/task-types.ts';
import { nameProject } from './project-name.ts';
import type { StepHandlers } from './step-handler.ts';
import { truncateSummary } from './step-text.ts';

/** Listeners hear of the growing plan about sixty times a second, however fast it arrives. */
const PLAN_TEXT_FLUSH_MS = 16;

export const planSteps: StepHandlers<
  'decompose_text' | 'project_metadata' | 'to_sub_tasks' | 'new_task_state'
> = {
  decompose_text(run, { content = '' }) {
    const { store, taskId } = run;
    logFirstToken(taskId);
    // After "Plan", a content of "Plan A" replaces the buffer, while " A" is appended; both give
    // "Plan A". The stored text is the fallback when no buffer exists yet.
    const before = planTextBuffers.get(taskId) ?? taskOf(run)?.streamingDecomposeText ?? '';
    // The backend sends either the whole text so far or its next piece.
    planTextBuffers.set(taskId, content.startsWith(before) ? content : before + content);
    // The timer that is already set reads the buffer when it fires, so this piece is included
    // without another one.
    if (planTextFlushTimers.has(taskId)) return;
    const flush = () => {
      planTextFlushTimers.delete(taskId);
      const streamingDecomposeText = planTextBuffers.get(taskId) ?? '';
      store.getState().updateTask(taskId, { streamingDecomposeText });
    };
    planTextFlushTimers.set(taskId, setTimeout(flush, PLAN_TEXT_FLUSH_MS));
  },

  project_metadata(run, { summary_task = '', project_name, project_summary, task_id }) {
    // The text has the form "name|summary". From "Trip|Book|Pay" the name is "Trip" and the
    // summary "Book|Pay", as only the first bar separates them.
    const [head = '', ...rest] = summary_task.trim().split('|');
    const name = nameProject(run, project_name || head);
    const summary = (project_summary || rest.join('|')).trim();
    const { tasks, updateTask } = run.store.getState();
    // The step may name a task other than the one that the stream feeds now.
    const taskId = task_id || run.taskId;
    if (summary_task) updateTask(taskId, { summaryTask: summary_task });
    if (!name) return;
    const { tokens = 0 } = tasks[taskId] ?? {};
    updateHistory(run, { project_name: name, summary: truncateSummary(summary), tokens });
  },

  to_sub_tasks(run, { sub_tasks = [], summary_task = '' }) {
    const { store, taskId, type } = run;
    const { updateTask } = store.getState();
    // The buffered text goes before the shown text is emptied, because a late flush would
    // otherwise bring the old draft back beside the finished plan.
    forgetPlanText(taskId);
    updateTask(taskId, { sessionMode: 'workforce', streamingDecomposeText: '' });
    ttftRecords.delete(taskId);
    const task = taskOf(run);
    const shown = task && findPlanMessage(task);
    // A plan that was already confirmed must not be replaced by a repeated step. An unconfirmed
    // one is refreshed below, without a second message.
    if (!task || shown?.isConfirm) return;

    // The empty status means that no agent has been assigned yet.
    const plan: Subtask[] = sub_tasks.map((subtask) => ({ ...subtask, status: '' }));
    // The blank line lets the user add a subtask.
    if (!shown && type !== 'replay') plan.push({ id: '', content: '', status: '' });
    // In a playback the plan counts as confirmed from the start, since nobody is asked.
    const planMessage = agentMessage('', {
      step: 'to_sub_tasks',
      taskType: type ? 2 : 1,
      showType: 'list',
      isConfirm: Boolean(type),
      task_id: taskId,
    });
    // The plan fills both lists: taskInfo is where assign_task looks up content, and taskRunning
    // gets the status and agent of each subtask.
    updateTask(taskId, {
      planDirty: false,
      summaryTask: summary_task,
      taskInfo: plan,
      taskRunning: plan,
      ...(!shown && {
        messages: [...task.messages, agentMessage('', { step: 'notice_card' }), planMessage],
      }),
    });
    // The page was reloaded during planning, and the run is waiting for the user.
    if (run.isFollowing && run.projectId) reopenPlan(store, taskId, run.projectId);
    else if (!type && !shown) armAutoConfirm(store, taskId, run.projectId);
    updateSummary(run, summary_task, task.tokens);
  },

  // Only logged; the subtask enters the lists when it is assigned.
  new_task_state(_run, { task_id, content }) {
    console.log(`Received new task: ${task_id} with content: ${content}`);
  },
};

/** Names the session and its history record after the agents' summary. */
export function updateSummary(run: RunStream, summaryTask: string, tokens: number): void {
  // Playing back a run must not rename its session or change its record.
  if (!isLive(run)) return;
  const { name: title, summary } = splitSummary(summaryTask);
  const name = nameProject(run, title);
  updateHistory(run, {
    // An empty summary must not erase an earlier name.
    ...(name && { project_name: name }),
    ...(summary && { summary: truncateSummary(summary) }),
    tokens,
  });
}

function logFirstToken(taskId: string): void {
  const record = ttftRecords.get(taskId);
  // Logs once for each confirmation. Without a record, for example after the plan has arrived,
  // there is nothing to measure from.
  if (!record || record.firstTokenLogged) return;
  record.firstTokenLogged = true;
  const waited = (performance.now() - record.confirmedAt).toFixed(2);
  console.log(`[TTFT] Time to First Token: ${waited}ms - first streaming token for task ${taskId}`);
}
