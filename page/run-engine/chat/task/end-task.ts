import { forgetUnsent } from '#page/foundation/requests/outbox.ts';
import { closeTaskStream } from '../stream/task-streams.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';

/** Ends the task on this page only. Callers tell the backend, if they can reach it. */
export function endTask(taskId: string): void {
  closeTaskStream(taskId);
  void changeTaskRecord(taskId, { stoppedAt: Date.now() });
}

/** Ends a task whose run never started, so that it doesn't seem to wait for an answer. */
export function endUnstartedTask(taskId: string, notice: NonNullable<TaskRecord['notice']>): void {
  closeTaskStream(taskId);
  const known = getTaskRecord(taskId);
  // The first reason is the cause of the others.
  if (known?.notice || known?.stoppedAt) return;
  void changeTaskRecord(taskId, { notice });
  // Without a run, the cloud doesn't need the changes that it still lacks.
  forgetUnsent(taskId);
}
