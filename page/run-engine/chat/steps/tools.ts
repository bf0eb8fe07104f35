/*
 * Connects tool steps to the folds that compute a task's next state, and applies each to the
 * stream's current task. Writing a file is also reported for the project, without waiting for the
 * report.
 */
import { reportRun } from '../../reports.ts';
import type { Folds } from '../../transcript/folds/fold.ts';
import { toolFolds } from '../../transcript/folds/tools.ts';
import { updateTaskOf } from '../stream/run-stream.ts';
import type { StepHandlers } from './step-handler.ts';

type ToolStep = 'activate_toolkit' | 'deactivate_toolkit' | 'terminal' | 'write_file';

export const toolSteps: StepHandlers<ToolStep> = {
  activate_toolkit: changeTask('activate_toolkit'),
  deactivate_toolkit: changeTask('deactivate_toolkit'),
  terminal: changeTask('terminal'),
  write_file(run, data, step) {
    if (run.projectId) void reportRun('fileWritten', { projectId: run.projectId });
    changeTask('write_file')(run, data, step);
  },
};

/**
 * The fold is looked up when a handler is made, the task when it runs.
 */
function changeTask<Name extends ToolStep>(name: Name): StepHandlers<Name>[Name] {
  const fold: Folds<Name>[Name] = toolFolds[name];
  return (run, data, step) => updateTaskOf(run, (task) => fold(task, data, step));
}
