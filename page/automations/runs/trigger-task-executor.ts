import type { CreatedExecution } from '#api/automations.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { waitForLocalBackend } from '#page/foundation/requests/backend-health.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { ignoreGone, reasonOf } from '#page/foundation/requests/service-response.ts';
import { createProjectInSpace } from '#page/foundation/spaces/create-session.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  cancelFollowUpRequest,
  createFollowUpRequest,
} from '#page/run-engine/follow-up-requests.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { reportRun } from '#page/run-engine/reports.ts';
import { findTrigger, loadTrigger } from '../trigger-queries.ts';
import { deleteAutomation } from './delete-automation.ts';
import { triggerNameOf } from './trigger-name.ts';
import { buildTriggerPrompt } from './trigger-prompt.ts';
import {
  changeTriggerTask,
  findTriggerTask,
  followUpIdOf,
  listTriggerTasks,
} from './trigger-task-store.ts';

const BACKEND_WAIT_MS = 60_000;
const TRY_AGAIN_MS = 15_000;

/** Resumes executions that a reload has interrupted before they reached their session. */
export function executeUnfinished(): void {
  for (const { event, triggerId, chatTaskId, end } of listTriggerTasks()) {
    if (end || chatTaskId) continue;
    if (event) void executeTask(event);
    // It waits in a session, whose Space may not have been opened since.
    else if (triggerId) syncSpaceOf(triggerId).catch(() => {});
  }
}

/**
 * Queues the task of an execution in its session, which starts it once no other task is at work. Never
 * fails. All of the user's windows call this for the same execution, and one of them queues the task.
 */
export function executeTask(event: CreatedExecution): Promise<void> {
  const { execution_id: executionId } = event;
  return inTurn(`quelix:execution:${executionId}`, async () => {
    if (!isUnqueued(executionId)) {
      const { projectId } = findTriggerTask(executionId) ?? {};
      if (projectId) void getProjectStore().reconcileQueuedMessages(projectId);
      return;
    }
    const name = await triggerNameOf(event.trigger_id);
    toast.info(translate('triggers.execution-started-toast', { name }), {
      description: translate('triggers.execution-started-description'),
    });
    try {
      if (!(await queueTask(event, name))) return;
      toast.success(translate('triggers.task-queued', { name }), {
        description: translate('triggers.task-queued-description'),
      });
    } catch (error) {
      if (!isUnqueued(executionId)) return;
      console.error('[TriggerTaskExecutor] Task queueing failed:', error);
      // The backend may have queued the task. A repeated request finds out.
      if (isLostConnection(error)) {
        setTimeout(() => void executeTask(event), TRY_AGAIN_MS);
        return;
      }
      const reason = reasonOf(error, translate('layout.unknown-error'));
      toast.error(translate('triggers.execution-failed-toast', { name }), { description: reason });
      const change = { status: 'failed', error_message: reason } as const;
      await reportRun('executionChanged', { executionId, change });
    }
  });
}

/** False once the user has signed out as well: the next one must not get the task. */
function isUnqueued(executionId: string): boolean {
  return findTriggerTask(executionId)?.event !== undefined;
}

/**
 * Resolves to false if the user has signed out, or deleted the session or the automation, before the task was
 * queued.
 */
async function queueTask(event: CreatedExecution, triggerName: string): Promise<boolean> {
  const { execution_id: executionId } = event;
  if (!(await waitForLocalBackend(BACKEND_WAIT_MS))) {
    throw new Error(translate('chat.backend-not-ready'));
  }
  if (!isUnqueued(executionId)) return false;
  const projectId = await findSession(event, triggerName);
  if (!projectId) {
    await deleteOrphan(event, triggerName);
    return false;
  }
  const task_prompt = event.task_prompt || (await findTrigger(event.trigger_id))?.task_prompt;
  if (!isUnqueued(executionId)) return false;
  const message = await createFollowUpRequest({
    projectId,
    requestId: followUpIdOf(executionId),
    content: buildTriggerPrompt({ ...event, task_prompt }, triggerName),
    attachmentPaths: [],
    source: 'scheduled',
  });
  if (!isUnqueued(executionId)) {
    await cancelFollowUpRequest(projectId, message.request_id).catch(ignoreGone);
    return false;
  }
  changeTriggerTask(executionId, { event: undefined, projectId });
  // Another page has begun it, or the user has removed it.
  if ((message.status ?? 'pending') !== 'pending') return true;
  getProjectStore().addQueuedMessage(projectId, {
    task_id: message.request_id,
    content: message.content,
    timestamp: message.created_at * 1000,
    attaches: [],
    source: 'scheduled',
    executionId,
  });
  return true;
}

/** Deletes an automation that the cloud has kept without its session, as only this would ever show it. */
async function deleteOrphan(event: CreatedExecution, name: string): Promise<void> {
  await deleteAutomation(event.trigger_id);
  toast.info(translate('triggers.execution-cancelled'), { description: name });
}

/** Returns the automation's session, created if the cloud doesn't know it, or null if the user has deleted it. */
async function findSession(event: CreatedExecution, triggerName: string): Promise<string | null> {
  const { trigger_id, trigger_type: type } = event;
  const projectId = event.project_id || undefined;
  const isListed = () => projectId !== undefined && projectId in getProjectStore().projects;
  if (projectId && isListed()) return projectId;

  const spaceId = await syncSpaceOf(trigger_id);
  if (projectId && isListed()) return projectId;
  if (projectId && (await isDeleted(event, spaceId))) return null;
  if (!spaceId) throw new Error(translate('layout.space-unavailable'));

  const created = await createProjectInSpace({
    id: projectId,
    spaceId,
    name: translate('triggers.automation-project-name', { name: triggerName }),
    description: translate('triggers.automation-project-description', { type }),
    setActive: false,
  });
  // The cloud may have its history.
  if (projectId) getProjectStore().setHistoryLoadIncomplete(projectId, true);
  return created.projectId;
}

/** Whether the session was deleted. The cloud may have deleted the automation with it. */
async function isDeleted(event: CreatedExecution, spaceId: string | null): Promise<boolean> {
  if ((await findTrigger(event.trigger_id)) === null) return true;
  const sessions = spaceId ? await proxyFetchSpaceProjects(spaceId) : [];
  return sessions.some(({ id, status }) => id === event.project_id && status === 'archived');
}

/**
 * Loads the sessions of the automation's Space, and returns the Space's id. Fails while the cloud doesn't say
 * which it is: another one must not get the task.
 */
async function syncSpaceOf(triggerId: number): Promise<string | null> {
  const trigger = await loadTrigger(triggerId);
  const { activeSpaceId, syncProjectsFromServer } = getSpaceStore();
  const spaceId = trigger?.space_id ?? activeSpaceId;
  if (spaceId) await syncProjectsFromServer(spaceId);
  return spaceId;
}
