import type { SessionMode } from '#api/backend.ts';
import { waitForLocalBackend } from '#page/foundation/requests/backend-health.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  trackFeatureUsed,
  trackTaskFailed,
  trackTaskSubmitted,
} from '#page/foundation/usage-events.ts';
import type { ChatStore, TaskStart } from '../chat-state.ts';
import { getProjects } from '../neighbours.ts';
import { startPlayback } from '../playback/start-playback.ts';
import { openStream, waitForStream } from '../stream/open-stream.ts';
import { isStillWanted, openRun, updateTaskOf } from '../stream/run-stream.ts';
import { endUnstartedTask } from '../task/end-task.ts';
import { failureMessage, userMessage } from '../task/task.ts';
import { assembleRun, resolveRunLanguage } from './run-request.ts';
import { hasMcpTools, ownWorkers } from './run-workers.ts';
import { settleSessionMode } from './settle-session-mode.ts';

const BACKEND_WAIT_MS = 60_000;
const BACKEND_POLL_MS = 500;

export async function startTask(
  store: ChatStore,
  taskId: string,
  start: TaskStart = {},
): Promise<void> {
  const { type } = start;
  if (type) return startPlayback(store, taskId, { ...start, type });
  const { projectId } = start;
  if (!projectId) throw new Error(translate('chat.no-active-session'));
  if (!getProjects().getProjectById(projectId)) {
    throw new Error(translate('chat.selected-session-unavailable'));
  }
  const sessionMode = settleSessionMode(projectId, start.sessionMode);
  trackStart(start, sessionMode);
  const placed = placeRun(projectId, taskId, start);
  const run = openRun(placed.chatStore, placed.taskId, start, { projectId, sessionMode });
  updateTaskOf(run, { sessionMode });

  console.log('[startTask] Checking if backend is ready...');
  const isReady = await waitForLocalBackend(BACKEND_WAIT_MS, BACKEND_POLL_MS);
  // The user may have ended the session or the task meanwhile.
  if (!isStillWanted(run)) return;
  if (!isReady) {
    trackTaskFailed({ error_type: 'backend_unavailable', session_mode: sessionMode });
    const notice = failureMessage(translate('chat.backend-not-ready'));
    run.store.getState().addMessage(run.taskId, notice);
    endUnstartedTask(run.store, run.taskId);
    return;
  }
  console.log('[startTask] Backend is ready, proceeding with task...');

  const historyId = start.historyId ?? getProjects().getHistoryId(projectId) ?? undefined;
  run.history = Promise.resolve(historyId);
  try {
    run.language = await resolveRunLanguage();
    const body = await assembleRun(run, projectId);
    if (!isStillWanted(run)) return;
    if (start.resumeRequestId) {
      const resumption = { request_id: start.resumeRequestId, reason: 'explicit_resume' };
      await localPost(at('/runs/{runId}/resume', { runId: run.taskId }), resumption);
      if (!isStillWanted(run)) return;
    }
    const ended = openStream(run, { url: '/chat', body });
    if (!start.awaitAdmission && !start.resumeRequestId) {
      ended.catch((error) => console.error(`SSE admission failed for task ${run.taskId}:`, error));
      return;
    }
    const closedFirst = 'Run stream closed before Resume admission completed';
    await waitForStream(run, ended, run.admission.promise, closedFirst);
  } catch (error) {
    endUnstartedTask(run.store, run.taskId);
    throw error;
  }
}

function trackStart({ executionId }: TaskStart, mode: SessionMode): void {
  const workers = ownWorkers();
  trackTaskSubmitted({
    session_mode: mode,
    task_source: executionId ? 'trigger' : 'user',
    agent_count: workers.length,
    has_mcp: hasMcpTools(workers),
  });
  if (mode === 'workforce') trackFeatureUsed('multi_agent', { session_mode: mode });
}

/** A new run gets a new task; an interrupted one continues in its own. */
function placeRun(projectId: string, taskId: string, start: TaskStart) {
  const projects = getProjects();
  if (start.resumeRequestId) {
    const holder = projects
      .getAllChatStores(projectId)
      .find(({ chatStore }) => chatStore.getState().tasks[taskId]);
    if (holder) projects.setActiveChatStore(projectId, holder.chatId);
    const placed = holder ? { taskId, chatStore: holder.chatStore } : appendTask(projectId, taskId);
    const { setActiveTaskId, updateTask } = placed.chatStore.getState();
    setActiveTaskId(placed.taskId);
    updateTask(placed.taskId, { status: 'pending', isPending: true, hasWaitConfirm: false });
    return placed;
  }

  console.log('Creating a new Chat Instance for current project on end');
  const placed = appendTask(projectId, start.preserveTaskId ? taskId : undefined);
  const { executionId, question, attaches = [] } = start;
  placed.chatStore.getState().updateTask(placed.taskId, ({ messages }) => ({
    isPending: true,
    status: 'pending',
    source: executionId ? 'trigger' : 'user',
    ...(executionId && { executionId }),
    ...(question && {
      messages: [...messages, userMessage(question, { attaches: [...attaches] })],
      hasMessages: true,
    }),
  }));
  return placed;
}

function appendTask(projectId: string, taskId?: string) {
  const placed = getProjects().appendInitChatStore(projectId, taskId);
  if (!placed) throw new Error(translate('chat.selected-session-unavailable'));
  return placed;
}
