import type { SubtaskStatus } from '#page/run-engine/chat/index.ts';
import type { ActivityNode, PlanNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { isInProgressStatus } from '../run-status.ts';
import { normalizeToolkitName } from './names.ts';
import { byCurrency, type SessionProgressItem } from './session-items.ts';
import { type SessionRun, timeOfNode } from './session-runs.ts';

const TODO_PREFIX = 'todo:';

/** The subtasks of the plans, and the lists that agents keep for themselves. */
export function deriveSessionProgress(runs: readonly SessionRun[]): SessionProgressItem[] {
  return runs
    .flatMap(progressOfRun)
    .sort((one, other) => byCurrency(one, other) || one.createdAt - other.createdAt);
}

function progressOfRun(run: SessionRun): SessionProgressItem[] {
  const items = new Map<string, SessionProgressItem>();
  let isListBeingWritten = false;

  const put = (key: string, node: TimelineNode, task: SessionProgressItem['task']) => {
    const time = timeOfNode(node, run);
    items.set(key, {
      id: `${run.runId}:${key}`,
      task,
      taskId: run.runId,
      historical: !run.isCurrent,
      createdAt: items.get(key)?.createdAt ?? time,
      updatedAt: time,
    });
  };

  /** Replaces the agents' own list, or the waiting part of the plan. */
  function putList(node: PlanNode, isTodoList: boolean) {
    const prefix = isTodoList ? TODO_PREFIX : '';
    const listed = new Set(node.tasks.map(({ id }) => prefix + id));
    for (const [key, { task }] of items) {
      const isOfSameKind = key.startsWith(TODO_PREFIX) === isTodoList;
      // The user may have removed a subtask before the work began.
      const mayGo = isTodoList || task.status === 'waiting';
      if (isOfSameKind && mayGo && !listed.has(key)) items.delete(key);
    }
    for (const { id, title, status } of node.tasks) {
      put(prefix + id, node, { content: title, status: toSubtaskStatus(status) });
    }
  }

  function putSubtask(node: ActivityNode) {
    const key = node.taskId || node.eventId;
    // The user may have changed the plan before the agents were given their parts.
    const given = node.legacyStep === 'assign_task' ? node.title : items.get(key)?.task.content;
    const content = given || node.detail || node.title;
    put(key, node, { content, status: toSubtaskStatus(node.status) });
  }

  for (const node of run.nodes) {
    if (isRunningTodoWrite(node)) {
      isListBeingWritten = true;
    } else if (node.kind === 'plan') {
      const isTodoList = node.legacyStep === 'todo_state' || node.eventType === 'todo_state';
      // Agents also repeat lists that they haven't changed.
      if (!isTodoList || isListBeingWritten) putList(node, isTodoList);
      if (isTodoList) isListBeingWritten = false;
    } else if (node.kind === 'activity' && node.activityType === 'task') {
      // The session's next task is announced in the same way as a subtask.
      if (node.taskId !== run.runId) putSubtask(node);
    }
  }
  return [...items.values()];
}

function isRunningTodoWrite(node: TimelineNode): boolean {
  if (node.kind !== 'activity' || node.activityType !== 'tool') return false;
  if (!isInProgressStatus(node.status)) return false;
  const { toolName, methodName, title } = node;
  return [toolName, methodName, title].some((name) => normalizeToolkitName(name) === 'todowrite');
}

const STATUSES = new Map<string, SubtaskStatus>([
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['timed_out', 'failed'],
  ['skipped', 'skipped'],
  ['cancelled', 'skipped'],
  ['interrupted', 'skipped'],
  ['blocked', 'blocked'],
  ['outcome_unknown', 'blocked'],
  ['running', 'running'],
]);

function toSubtaskStatus(status: string): SubtaskStatus {
  return STATUSES.get(status) ?? 'waiting';
}
