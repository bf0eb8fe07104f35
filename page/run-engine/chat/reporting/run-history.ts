import type { HistoryRecord } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { getProjects } from '../neighbours.ts';
import type { RunStream } from '../stream/run-stream.ts';

/**
 * Adds the stream's current task to the user's history. Updates that the stream sends meanwhile go to the
 * new record too.
 */
export async function createHistory(
  run: RunStream,
  question: string,
  more: Pick<HistoryRecord, 'workdir_mode'> = {},
): Promise<void> {
  const { projectId, taskId, model } = run;
  if (!projectId) return;
  const { modelType, user_id } = getAuthStore();
  const isCloud = (getProjects().getProjectModel(projectId)?.modelType ?? modelType) === 'cloud';
  const record: HistoryRecord = {
    space_id: run.spaceId,
    project_id: projectId,
    task_id: taskId,
    run_id: taskId,
    user_id,
    mode: run.sessionMode,
    ...more,
    question,
    language: run.language,
    model_platform: model.model_platform,
    model_type: model.model_type,
    api_url: isCloud ? 'cloud' : model.api_url,
    max_retries: 3,
    file_save_path: 'string',
    installed_mcp: 'string',
    status: 1,
    tokens: 0,
  };
  const created = cloudPost('/api/v1/chat/history', record).then(({ id }) => {
    if (id === undefined) throw new Error('The history service gave no record');
    return String(id);
  });
  run.history = created.catch(() => undefined);
  getProjects().setHistoryId(projectId, await created);
}
