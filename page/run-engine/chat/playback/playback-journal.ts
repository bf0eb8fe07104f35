import { eventTypeOfStep, type RunEvent, type StepName } from '#api/run-stream.ts';
import { fitForView, getProjectEventStore } from '../../events/project-event-store.ts';
import { normalizeRunEvent } from '../../events/run-event.ts';
import { asRecord } from '../../json-value.ts';

/**
 * Tells the session's other screens what happens in a playback. For the user's own tasks, the backend's
 * journal does so.
 */
export function openPlaybackJournal(projectId: string, recordedId: string) {
  const view = getProjectEventStore(projectId);
  view.startWithoutHistory();
  const sequences = new Map<string, number>();
  let lastAt = 0;

  function tell(run_id: string, event: Pick<RunEvent, 'event_type'> & Partial<RunEvent>): void {
    const sequence = (sequences.get(run_id) ?? 0) + 1;
    sequences.set(run_id, sequence);
    const event_id = `${run_id}/${sequence}`;
    const common = { event_id, project_id: projectId, run_id, sequence, created_at: lastAt };
    view.enqueue(fitForView(normalizeRunEvent({ ...common, ...event })));
  }

  return {
    add(taskId: string, step: StepName, data: unknown, time: number): void {
      lastAt = time;
      const payload = typeof data === 'string' ? { message: data } : asRecord(data);
      // The task as a whole isn't one of its own subtasks.
      const own = payload.task_id === recordedId && { task_id: taskId };
      tell(taskId, {
        event_type: eventTypeOfStep(step),
        legacy_step: step,
        payload: { ...payload, ...own },
      });
    },
    end(taskId: string, isStopped: boolean): void {
      tell(taskId, { event_type: isStopped ? 'run.cancelled' : 'run.completed' });
    },
  };
}
