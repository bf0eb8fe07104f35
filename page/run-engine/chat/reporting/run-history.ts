import type { HistoryChange, HistoryRecord } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudDelete, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getProjects } from '../neighbours.ts';
import type { RunStream } from '../stream/run-stream.ts';
import { HISTORY_STATUS_ONGOING } from '../task/history-status.ts';
import { changeTaskRecord, deleteTaskRecord, getTaskRecord } from '../transcript/task-records.ts';

/** The requests of a task run one after the other: a change needs the record, and the last one counts. */
const queues = new Map<string, Promise<unknown>>();

function afterEarlier<Value>(taskId: string, act: () => Promise<Value>): Promise<Value> {
  const done = (queues.get(taskId) ?? Promise.resolve()).then(act);
  const settled = done.catch(() => {});
  queues.set(taskId, settled);
  void settled.then(() => {
    if (queues.get(taskId) === settled) queues.delete(taskId);
  });
  return done;
}

/** Adds the stream's current task to the user's history. The page keeps the record until the cloud has it. */
export async function createHistory(
  run: RunStream,
  question: string,
  more: Pick<HistoryRecord, 'workdir_mode'> = {},
): Promise<void> {
  const { projectId, taskId, model } = run;
  if (getTaskRecord(taskId)?.historyId) return;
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
    status: HISTORY_STATUS_ONGOING,
    tokens: 0,
  };
  void changeTaskRecord(taskId, { unsaved: { record } });
  await afterEarlier(taskId, () => saveHistory(taskId));
}

/** The cloud refuses longer ones. */
const SUMMARY_MAX_CHARS = 1024;

/** Updates the cloud's record in the background. */
export function updateHistory(taskId: string, change: HistoryChange): void {
  const { unsaved } = getTaskRecord(taskId) ?? {};
  const whole = { ...unsaved?.change, ...change };
  if (whole.summary) whole.summary = whole.summary.slice(0, SUMMARY_MAX_CHARS);
  void changeTaskRecord(taskId, { unsaved: { ...unsaved, change: whole } });
  afterEarlier(taskId, () => saveHistory(taskId)).catch((error) =>
    console.error('History update failed:', error),
  );
}

/** Sends the cloud what it still lacks of the task's record. */
export function retryHistory(taskId: string): Promise<void> {
  return afterEarlier(taskId, () => saveHistory(taskId));
}

async function saveHistory(taskId: string): Promise<void> {
  const { projectId = '', unsaved, historyId } = getTaskRecord(taskId) ?? {};
  if (unsaved?.record && !historyId) {
    const refused = translate('chat.task-admission-failed');
    const { id } = requireAccepted(
      await cloudPost('/api/v1/chat/history', unsaved.record),
      refused,
    );
    if (id === undefined) throw new Error(refused);
    const { change } = getTaskRecord(taskId)?.unsaved ?? {};
    void changeTaskRecord(taskId, { historyId: String(id), unsaved: change && { change } });
    getProjects().setHistoryId(projectId, String(id));
  }
  const saved = getTaskRecord(taskId);
  const change = saved?.unsaved?.change;
  if (!saved?.historyId || !change) return;
  const path = at('/api/v1/chat/history/{historyId}', { historyId: saved.historyId });
  requireAccepted(await cloudPut(path, change));
  const { unsaved: now } = getTaskRecord(taskId) ?? {};
  if (now?.change === change) void changeTaskRecord(taskId, { unsaved: undefined });
}

/** Forgets a task that never started its work, also in the cloud's history, which may have it already. */
export function deleteUnstartedTask(taskId: string): void {
  const { historyId } = getTaskRecord(taskId) ?? {};
  void deleteTaskRecord(taskId);
  if (!historyId) return;
  deleteTaskHistory({ id: historyId }).catch((error) =>
    console.error(`Failed to delete the history record of task ${taskId}:`, error),
  );
}

export async function deleteTaskHistory({ id }: { id: string | number }): Promise<void> {
  if (!id) return;
  const path = at('/api/v1/chat/history/{historyId}', { historyId: id });
  await cloudDelete(path)
    .then((answer) => requireAccepted(answer))
    .catch(ignoreGone);
}
