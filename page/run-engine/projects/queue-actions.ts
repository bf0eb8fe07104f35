/*
 * Keeps a project's waiting messages in step with the backend's follow-ups, and lets one sender at
 * a time claim a message. Added and listed messages both pass through `withMissing`, which refuses
 * what is already queued, sent or started, and sorts the rest by time. A sender claims a message
 * first, then removes it or releases the claim. The ids of messages removed while claimed are
 * shared by all projects and guard against listings that lag behind.
 */
import { shallow } from 'zustand/shallow';
import type { FollowUpRequest } from '#api/backend.ts';
import { lastPathSegment } from '#page/foundation/file-names.ts';
import type { ChatAttachment } from '../chat/task/task-types.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { getTaskRecord, loadTaskRecords } from '../chat/transcript/task-records.ts';
import { invalidateFollowUpCache, readFollowUps } from '../follow-up-requests.ts';
import {
  changeProject,
  findProject,
  type ProjectStoreApi,
  type QueueActions,
} from './project-state.ts';
import type { ProjectRuntime, QueuedMessage } from './project-types.ts';

/** The backend may go on listing a message after it was sent. */
const sentMessageIds = new Set<string>();

export function queueActions(store: ProjectStoreApi): QueueActions {
  const { getState: get } = store;

  /** Listeners reconcile on every change, so a change without effect would loop forever. */
  function setQueue(project: ProjectRuntime, queuedMessages: QueuedMessage[]): void {
    // Compares the arrays item by item and by identity, so a new array with the same message
    // objects counts as unchanged.
    if (shallow(queuedMessages, project.queuedMessages)) return;
    changeProject(store, project, { queuedMessages });
  }

  // `change` must return the same object for a message that it leaves alone, since a copy would
  // count as a change and notify the listeners. An unknown project is ignored.
  function changeMessages(
    projectId: string,
    change: (message: QueuedMessage) => QueuedMessage,
  ): void {
    const project = get().projects[projectId];
    if (project) setQueue(project, project.queuedMessages.map(change));
  }

  return {
    addQueuedMessage(projectId, message) {
      const project = findProject(store, projectId);
      if (!project) return;
      const queuedMessages = withMissing(project, [message]);
      // `withMissing` only adds, so an equal length means that the message was refused.
      if (queuedMessages.length > project.queuedMessages.length) {
        changeProject(store, project, { queuedMessages });
      } else console.warn(`Message with task_id ${message.task_id} already exists`);
    },

    removeQueuedMessage(projectId, taskId) {
      const project = findProject(store, projectId);
      const removed = project?.queuedMessages.find(({ task_id }) => task_id === taskId);
      if (!project || !removed) return;
      // Only a claimed message counts as sent; one that is removed unclaimed isn't remembered.
      // This and the dropped cache come before the store changes, because the listeners that
      // reconcile on the change could otherwise bring the message back.
      if (removed.processing) sentMessageIds.add(taskId);
      invalidateFollowUpCache(projectId);
      const queuedMessages = project.queuedMessages.filter((message) => message !== removed);
      changeProject(store, project, { queuedMessages });
    },

    // Merges the listing into the queue. A failure is logged and leaves the queue as it is, so
    // callers don't see a rejection.
    async reconcileQueuedMessages(projectId) {
      try {
        const { items, isCurrent } = await readFollowUps(projectId);
        const isUnknown = ({ request_id: id }: FollowUpRequest) =>
          !executionIdOf(id) && !getTaskRecord(id);
        // The records must be there before the merge, which reads them synchronously to see what
        // was sent and which attachments belong to a message. Ids of automations don't trigger the
        // loading.
        if (items.some(isUnknown)) {
          await loadTaskRecords(projectId);
        }
        // The queue has changed since the answer was sent.
        if (!isCurrent()) return get().reconcileQueuedMessages(projectId);
        // Read only after the awaits, as the project may have changed or gone meanwhile.
        const project = get().projects[projectId];
        if (!project) return;
        const listed = new Map(items.map((request) => [request.request_id, request]));
        // With A (sourced, unlisted) and B (no source) queued and B and C listed, A goes, B is
        // rebuilt from its request, and C is added below.
        const kept = project.queuedMessages.flatMap((message) => {
          const { task_id, source, processing } = message;
          const request = listed.get(task_id);
          // A message that is being sent is left to its sender.
          if (processing || (source && request)) return message;
          // A message with a source that the backend no longer lists isn't waiting there any more.
          if (source) return [];
          // The message came from this browser's records, which lack its review comments and
          // whether it goes first.
          return request ? queuedMessageOf(request) : message;
        });
        const messages = items.map(queuedMessageOf);
        // The copy carries the kept messages into the merge, while `setQueue` compares the result
        // with the queue that the store really has.
        setQueue(project, withMissing({ ...project, queuedMessages: kept }, messages));
      } catch (error) {
        console.warn('[FollowUpQueue] Failed to restore pending messages', error);
      }
    },

    // Nothing is awaited between the check and the claim, so of two callers in this page only one
    // gets true. That one has to remove the message or release it again.
    markQueuedMessageAsProcessing(projectId, taskId) {
      const project = findProject(store, projectId);
      if (!project) return false;
      const message = project.queuedMessages.find(({ task_id }) => task_id === taskId);
      if (!message) {
        console.warn(`Message with task_id ${taskId} not found in project ${projectId}`);
      }
      if (!message || message.processing) return false;
      get().setQueuedMessageProcessing(projectId, taskId, true);
      return true;
    },
    // A missing flag counts as false, so releasing an unclaimed message changes nothing.
    setQueuedMessageProcessing(projectId, taskId, processing) {
      changeMessages(projectId, (message) =>
        message.task_id === taskId && Boolean(message.processing) !== processing
          ? { ...message, processing }
          : message,
      );
    },
    // Moves the mark, not the message: with `a` marked, prioritizing `b` leaves `a` false and `b`
    // true. An id that isn't queued clears the mark from all but the automations.
    prioritizeQueuedMessage(projectId, taskId) {
      changeMessages(projectId, (message) => {
        const { task_id, executionId, sendNow = false } = message;
        const isFirst = task_id === taskId;
        return executionId || sendNow === isFirst ? message : { ...message, sendNow: isFirst };
      });
    },
  };
}

/** Returns the project's queue plus the given messages that are still waiting. */
function withMissing(project: ProjectRuntime, messages: QueuedMessage[]): QueuedMessage[] {
  // A copy, because `push` and `sort` below would otherwise alter the array held in the store.
  const queue = [...project.queuedMessages];
  for (const message of messages) {
    const { task_id } = message;
    const executionId = message.executionId ?? executionIdOf(task_id);
    const isQueued = queue.some(
      (one) => one.task_id === task_id || (executionId && one.executionId === executionId),
    );
    if (isQueued || hasBeenSent(task_id) || hasStarted(project, executionId)) continue;
    // The execution id is stored with the message so that a later one for the same execution is
    // recognized, even under another task id.
    queue.push({ ...message, ...(executionId && { executionId }) });
  }
  // The sort is stable, so messages of the same time stay in the order in which they were added.
  return queue.sort((one, other) => one.timestamp - other.timestamp);
}

/** The record also tells about messages that another tab has sent, or could not send after all. */
function hasBeenSent(taskId: string): boolean {
  // An existing record outweighs the set: if it says that the message waits, the message may
  // return although it was sent from here.
  const record = getTaskRecord(taskId);
  return record ? !record.isWaiting : sentMessageIds.has(taskId);
}

/**
 * Messages of an automation carry an execution id, because only the automations' own runner may start
 * them.
 */
function executionIdOf(taskId: string): string | undefined {
  // `scheduled:abc` gives `abc`; an id without the prefix, or with nothing after it, gives
  // undefined.
  const [, executionId] = /^scheduled:(.+)$/s.exec(taskId) ?? [];
  return executionId;
}

/**
 * Looks for a task of the same execution in the chat. Without a chat there are no tasks to find,
 * so the answer is false.
 */
function hasStarted({ chat }: ProjectRuntime, executionId: string | undefined): boolean {
  if (!executionId) return false;
  const tasks = Object.values(chat?.getState().tasks ?? {});
  return tasks.some((task) => task.executionId === executionId);
}

/**
 * Converts the backend's seconds to milliseconds, so 5 becomes 5000. The record's attachments are
 * preferred; otherwise they are rebuilt from the bare paths.
 */
function queuedMessageOf(request: FollowUpRequest): QueuedMessage {
  return {
    task_id: request.request_id,
    content: request.content,
    timestamp: request.created_at * 1000,
    attaches:
      getTaskRecord(request.request_id)?.attaches ??
      (request.attachment_paths ?? []).map(localAttachment),
    sendNow: request.delivery_mode === 'send_now',
    source: request.source,
    reviewHandoffIds: request.review_handoff_ids ?? [],
  };
}

export function localAttachment(filePath: string): ChatAttachment {
  return { fileName: lastPathSegment(filePath) || filePath, filePath, source: 'local' };
}

/** A message that waits, as the queue has it. */
export function messageOf({ taskId, question, attaches, createdAt }: TaskRecord): QueuedMessage {
  // Carries no `source`, by which reconciling recognizes a message from this browser's records and
  // replaces it with the listed request.
  return { task_id: taskId, content: question, attaches, timestamp: createdAt };
}
