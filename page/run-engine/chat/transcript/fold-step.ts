/*
 * Turns one step of a run into the next state of its chat task. foldStep picks the fold for the
 * kind of step, gives it the task and the step's data as a record, and gets back just the fields
 * that change. withProgress lays these over the task and works out the percentage again when the
 * running subtasks are among them. Once a task is finished, isTooLate lets a few kinds of step
 * through and stops the rest.
 */
import type { StepName } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import type { ChatTask } from '../task/task-types.ts';
import { agentFolds } from './folds/agents.ts';
import { saidBy } from './folds/messages.ts';
import { planFolds } from './folds/plan.ts';
import { questionFolds } from './folds/questions.ts';
import { resultFolds } from './folds/results.ts';
import { runFolds } from './folds/run-turns.ts';
import { stepDisplayText } from './folds/step-text.ts';
import { todoFolds } from './folds/todos.ts';
import { toolFolds } from './folds/tools.ts';
import type { Folds, Given, RunStep } from './run-step.ts';

const folds: Partial<Folds> & typeof runFolds = {
  ...runFolds,
  ...planFolds,
  ...agentFolds,
  ...toolFolds,
  ...todoFolds,
  ...questionFolds,
  ...resultFolds,
};

/** What still counts for a task that has ended. */
const STEPS_AFTER_END: RunStep['step'][] = [
  'artifact_manifest',
  'artifact_uploaded',
  'project_metadata',
  'attempt:begun',
  'attempt:ended',
  'files:found',
];

export function isTooLate({ status }: ChatTask, step: RunStep['step']): boolean {
  return status === 'finished' && !STEPS_AFTER_END.includes(step);
}

type AnyFold = (task: ChatTask, data: object, step: RunStep) => Partial<ChatTask>;

/** The task after the step; the same one when nothing has changed. */
export function foldStep(task: ChatTask, step: RunStep): ChatTask {
  if (isTooLate(task, step.step)) return task;
  // An unknown kind of step is shown as its text.
  const known = Object.hasOwn(folds, step.step);
  // Own keys alone count, so a kind such as "toString" goes to showStep instead of a function that
  // objects inherit.
  const fold = (known ? folds[step.step] : showStep) as AnyFold;
  try {
    return withProgress(task, fold(task, asRecord(step.data), step));
  } catch (error) {
    // A step that can't be read must not affect the others.
    console.error(`Could not read step ${step.key}:`, error);
    return task;
  }
}

function showStep(
  { messages }: ChatTask,
  { is_partial: isPartial }: Given<'agent_summary_end'>,
  step: RunStep,
): Partial<ChatTask> {
  const message = saidBy(step, stepDisplayText(step.data), {
    step: step.step as StepName,
    isConfirm: false,
    ...(isPartial && { isPartial }),
  });
  return { messages: [...messages, message] };
}

function withProgress(task: ChatTask, change: Partial<ChatTask>): ChatTask {
  const fields = Object.entries(change) as [keyof ChatTask, unknown][];
  // Compared by identity: an empty change gives back the same task, while a new array with equal
  // items counts as a change.
  if (fields.every(([name, value]) => Object.is(task[name], value))) return task;
  const changed = { ...task, ...change };
  if (!change.taskRunning) return changed;
  const subtasks = change.taskRunning;
  // Failed subtasks count as ended too: one completed, one failed and one running give 2 / 3, so
  // 66.67. An empty list gives 0.
  const ended = subtasks.filter(({ status }) => status === 'completed' || status === 'failed');
  // Percent, with two decimals.
  const progressValue =
    subtasks.length && Math.round((ended.length / subtasks.length) * 10_000) / 100;
  return { ...changed, progressValue };
}
