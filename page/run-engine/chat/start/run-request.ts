/*
 * Builds the request for a run and makes the records that have to exist beforehand. Settings come
 * first because they can refuse the run; then the Space is assigned, the history created or
 * adopted, and the browsers looked up. The parts are joined into one body, while the settings also
 * stay on the run's entry, including the selection that the request leaves out.
 */
import type { ChatRunRequest } from '#api/backend.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { isDeleted } from '#page/foundation/requests/service-response.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getProjects } from '../neighbours.ts';
import { createHistory } from '../reporting/run-history.ts';
import type { RunStream } from '../stream/run-stream.ts';
import { getTaskRecord, hasEarlierTask } from '../transcript/task-records.ts';
import { gatherSettings } from './gather-settings.ts';
import { buildProjectContext } from './project-context.ts';
import { needsBrowser, resolveRunBrowserTargets } from './run-browsers.ts';
import { resolveRunSpaceId } from './run-space.ts';
import { ownWorkers } from './run-workers.ts';

/** Gathers everything that the backend needs for a new run. */
export async function assembleRun(run: RunStream): Promise<ChatRunRequest> {
  const { start, taskId, sessionMode, projectId } = run;
  const { email, user_id } = getAuthStore();
  const project = getProjects().getProjectById(projectId);
  const workdir_mode = project?.workdirMode ?? undefined;
  // Before anything is written, so that a run without its model or workers leaves no trace.
  const settings = await gatherSettings(projectId, start.settingsBefore);
  // The selection explains the choice of model but is no field of the request, so it is taken out
  // before the rest is spread.
  const { model, selection: _, ...otherSettings } = settings;
  run.entry.settings = settings;

  const space_id = assignSpace(projectId);
  const record = getTaskRecord(taskId);
  const question = record?.question ?? '';
  if (!start.skipHistoryCreate) {
    // For a session's first task a failure here ends the start. With an earlier task only a
    // deletion does, and other failures are ignored.
    await createHistory(run, { workdir_mode }).catch((error) => {
      // A session can't begin without the cloud, but goes on without it.
      if (isDeleted(error) || !hasEarlierTask(projectId, taskId)) throw error;
    });
  } else if (start.historyId) getProjects().setHistoryId(projectId, start.historyId);

  const isBrowserNeeded = needsBrowser(ownWorkers(), sessionMode, question);
  // A failed lookup costs the run its browsers, not its start.
  const browsers = await resolveRunBrowserTargets(isBrowserNeeded).catch((error) => {
    console.error('Failed to find the browsers of the run:', error);
    return { cdp_browsers: [] };
  });
  // An interrupted run goes on in its own task, so that task stays in the project context: passing
  // undefined there excludes none. A new run leaves itself out, as its question is sent
  // separately. A resumed run without a question gets a standard one.
  const isResumed = start.resumeRequestId !== undefined;
  return {
    space_id,
    project_id: projectId,
    task_id: taskId,
    run_id: taskId,
    // The Space may never have been opened here.
    space_root_path: (await scratchSpaceWorkspace(space_id)) || undefined,
    workdir_mode,
    question: question || (isResumed ? translate('chat.resume-interrupted-task') : ''),
    email: email ?? '',
    user_id: user_id ?? undefined,
    ...model,
    ...otherSettings,
    allow_local_system: true,
    attaches: (record?.attaches ?? []).map(({ filePath }) => filePath),
    summary_prompt: '',
    ...browsers,
    session_mode: sessionMode,
    project_context: buildProjectContext(projectId, isResumed ? undefined : taskId),
    resume_request_id: start.resumeRequestId,
    review_handoff_ids: start.reviewHandoffIds ?? [],
  };
}

/** The Space of the run, which the session then keeps. */
function assignSpace(projectId: string): string | undefined {
  const { getProjectById, setProjectSpace } = getProjects();
  const spaceId = resolveRunSpaceId(projectId);
  // Writes only if the Space differs. Without a usable Space, the project keeps the one it has.
  if (spaceId && spaceId !== getProjectById(projectId)?.spaceId) {
    setProjectSpace(projectId, spaceId);
  }
  return spaceId;
}
