/*
 * Carries out the queue steps of a run: adding merely writes a log line, while removing drops the
 * message from the project's queue and then cancels its follow-up request.
 */
import { cancelFollowUpRequest } from '../../follow-ups/follow-ups.ts';
import { getProjects } from '../neighbours.ts';
import type { StepHandlers } from './step-handler.ts';

export const queueSteps: StepHandlers<'add_task' | 'remove_task'> = {
  add_task(_run, { project_id, content }) {
    if (project_id && content) console.log(`Task added to project queue: ${project_id}`);
  },

  remove_task(_run, { task_id, project_id }) {
    if (!project_id) {
      console.warn('[remove_task] Ignored queue mutation without project_id');
      return;
    }
    const { getProjectById, removeQueuedMessage } = getProjects();
    const queue = getProjectById(project_id)?.queuedMessages ?? [];
    // An id that isn't in the queue ends here, so no cancellation is requested for it.
    if (!task_id || !queue.some((message) => message.task_id === task_id)) return;
    removeQueuedMessage(project_id, task_id);
    cancelFollowUpRequest(project_id, task_id).catch(() => {
      // The backend may have dropped it already.
    });
    console.log(`Task removed from project queue: ${task_id}`);
  },
};
