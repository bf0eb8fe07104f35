import { generateId } from '#page/foundation/ids.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { changeTaskRecord, getTaskRecord, isTaskDeleted } from '../chat/transcript/task-records.ts';
import { type RunSummary, runEventIngressRegistry, runProjectionStore } from '../events/index.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { reportRun } from '../reports.ts';
import { Refusal } from './refusal.ts';
import { findSessionMode } from './session-mode.ts';

/** The session's latest run that was cut off, when it can be taken up again on this computer. */
export function findInterruptedRun(projectId: string): RunSummary | null {
  const run = runProjectionStore.getLatestRun(
    projectId,
    ({ runId, status }) => status === 'interrupted' && !isTaskDeleted(runId),
  );
  return run?.latestAttempt && run.origin !== 'cloud_restore' ? run : null;
}

/** Fetches the state of the session's runs from the backend. Never fails. */
export async function refreshRuns(projectId: string): Promise<void> {
  try {
    await runEventIngressRegistry.reconcileProject(projectId);
  } catch (error) {
    if ((error as Error).name === 'AbortError') return;
    console.debug('[RunControl] Run status refresh deferred', error);
  }
}

export async function resumeRun(projectId: string, { runId }: RunSummary): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  if (!chat) return;
  // As it stood, the run must not be offered again: later events tell how it goes on.
  const takeBack = runProjectionStore.expectStatus(projectId, runId, 'running');
  try {
    await chat.getState().startTask(runId, {
      projectId,
      sessionMode: findSessionMode(projectId),
      preserveTaskId: true,
      skipHistoryCreate: true,
      resumeRequestId: getRunControlRequestId('resume', runId),
    });
  } catch (error) {
    console.error('[RunControl] Failed to resume Run', error);
    takeBack();
    await refreshRuns(projectId);
    throw new Refusal(error, translate('chat.run-resume-failed'));
  } finally {
    clearRunControlRequestId('resume', runId);
  }
}

export async function cancelRun(projectId: string, { runId }: RunSummary): Promise<void> {
  try {
    const cancellation = {
      request_id: getRunControlRequestId('cancel', runId),
      reason: 'explicit_cancel_from_desktop_ui',
    };
    await localPost(at('/runs/{runId}/cancel', { runId }), cancellation);
  } catch (error) {
    console.error('[RunControl] Failed to cancel Run', error);
    await refreshRuns(projectId);
    throw new Refusal(error, translate('chat.run-cancel-failed'));
  }
  clearRunControlRequestId('cancel', runId);
  runProjectionStore.expectStatus(projectId, runId, 'cancelled');
  void runEventIngressRegistry.replayRun(projectId, runId);
  void changeTaskRecord(runId, { stoppedAt: Date.now() });
  const { executionId } = getTaskRecord(runId) ?? {};
  if (!executionId) return;
  const change = { status: 'cancelled', completed_at: new Date().toISOString() } as const;
  void reportRun('executionChanged', { executionId, projectId, taskId: runId, change });
}

type RunAction = 'resume' | 'cancel';

/** Stays the same when the request is repeated, also after a reload, so that it isn't carried out twice. */
function getRunControlRequestId(action: RunAction, runId: string): string {
  const key = storageKey(action, runId);
  const fresh = `${action}:${runId}:${generateId()}`;
  try {
    const stored = sessionStorage.getItem(key);
    if (stored) return stored;
    sessionStorage.setItem(key, fresh);
  } catch {
    // Without storage, every request counts as a new one.
  }
  return fresh;
}

function clearRunControlRequestId(action: RunAction, runId: string): void {
  try {
    sessionStorage.removeItem(storageKey(action, runId));
  } catch {
    // Without storage, there is nothing to remove.
  }
}

function storageKey(action: RunAction, runId: string): string {
  return `quelix:run:${runId}:${action}:request-id`;
}
