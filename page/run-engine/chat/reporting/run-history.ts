/*
 * Keeps the records of tasks in the user's cloud history. Changes go through an outbox under the
 * task's id; its sender updates a record whose id is known, or else creates one and stores the new
 * id. createHistory adds the record at the start, updateHistory and saveSummary change it during
 * the run, and deleteUnstartedTask removes it. Later updates depend on the stored id.
 */
import type { HistoryChange, HistoryRecord } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudDelete, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { openOutbox } from '#page/foundation/requests/outbox.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { languageOfTexts, translate } from '#page/foundation/texts/translation.ts';
import { getProjects } from '../neighbours.ts';
import { EMPTY_MODEL } from '../start/choose-model.ts';
import type { RunSettings } from '../start/run-settings.ts';
import { resolveRunSpaceId } from '../start/run-space.ts';
import type { RunStream } from '../stream/run-stream.ts';
import { HISTORY_STATUS_ONGOING } from '../task/history-status.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';
import { splitSummary } from '../task/task.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import {
  changeTaskRecord,
  deleteTaskRecord,
  getTaskRecord,
  loadTaskRecord,
} from '../transcript/task-records.ts';
import { nameProject } from './project-name.ts';

interface UnsentHistory extends HistoryChange {
  record?: HistoryRecord;
  /** Once the cloud has the record. */
  historyId?: string;
}

/**
 * An id in the entry goes before the one in the task's record. The record is looked up when the
 * entry is sent, so a change that was put before the id was known can still become an update.
 */
const unsentHistory = openOutbox<UnsentHistory>(
  'task history',
  async (taskId, { record, historyId = getTaskRecord(taskId)?.historyId, ...change }) => {
    if (historyId) {
      await cloudPut(at('/api/v1/chat/history/{historyId}', { historyId }), change);
    }
    if (historyId || !record) return undefined;
    const refused = translate('chat.task-admission-failed');
    const created = requireAccepted(await cloudPost('/api/v1/chat/history', record), refused);
    const id = created?.id;
    // An answer without an id counts as a refusal, because later updates need the id for their
    // path.
    if (id === undefined) throw new Error(refused);
    await loadTaskRecord(record.project_id, taskId);
    void changeTaskRecord(taskId, { historyId: String(id) });
    getProjects().setHistoryId(record.project_id, String(id));
    // The request above sent the record without the other fields of the change, so these are
    // handed back together with the new id.
    return Object.keys(change).length > 0 && { ...change, historyId: String(id) };
  },
);

/** Adds the stream's current task to the user's history. Fails if the cloud doesn't take it at once. */
export async function createHistory(
  run: RunStream,
  more?: Pick<HistoryRecord, 'workdir_mode'>,
): Promise<void> {
  const known = getTaskRecord(run.taskId);
  // A task that already has a history id is left alone, so a repeated call adds no second record.
  if (!known || known.historyId) return;
  await unsentHistory.put(run.taskId, {
    record: { ...recordOf(known, run.entry.settings), ...more },
  });
}

/** The cloud refuses longer ones. */
const SUMMARY_MAX_CHARS = 1024;

/** Updates the task in the user's history, and adds it if the page has missed its beginning. */
export function updateHistory(taskId: string, change: HistoryChange = {}): void {
  const known = getTaskRecord(taskId);
  if (!known) return;
  const { historyId } = known;
  // Without an id the change must bring a record. One that still waits in the outbox is preferred,
  // because it holds the settings with which the run began; recordOf can only use the present
  // choice here.
  void unsentHistory.put(taskId, {
    ...change,
    ...(change.summary && { summary: change.summary.slice(0, SUMMARY_MAX_CHARS) }),
    ...(historyId
      ? { historyId }
      : { record: unsentHistory.find(taskId)?.record ?? recordOf(known) }),
  });
}

/** Names the session and its history record after the agents' summary. */
export function saveSummary(task: RecordedTask, more: HistoryChange = {}): void {
  const { summaryTask, tokens } = task.transcript.task;
  const { name: title, summary } = splitSummary(summaryTask);
  const name = nameProject(task, title);
  // The fields of `more` come last and win: at the end of a run its closing text replaces the
  // summary from the plan.
  updateHistory(task.taskId, {
    // An empty summary must not erase an earlier name.
    ...(name && { project_name: name }),
    ...(summary && { summary }),
    tokens,
    ...more,
  });
}

/**
 * Builds the record of a task at its beginning, with no tokens and the status 'ongoing'. The run's
 * own settings go before the session's chosen model, and EMPTY_MODEL fills what neither has. For a
 * cloud model the word 'cloud' takes the place of the address.
 */
function recordOf(
  { projectId, taskId, question, sessionMode }: TaskRecord,
  settings?: RunSettings,
): HistoryRecord {
  const { modelType, user_id } = getAuthStore();
  const chosen = getProjects().getProjectModel(projectId);
  const { model_platform, model_type, api_url } = settings?.model ?? { ...EMPTY_MODEL, ...chosen };
  return {
    space_id: resolveRunSpaceId(projectId),
    project_id: projectId,
    task_id: taskId,
    run_id: taskId,
    user_id,
    mode: sessionMode,
    question,
    language: settings?.language ?? languageOfTexts(),
    model_platform,
    model_type,
    api_url: (chosen?.modelType ?? modelType) === 'cloud' ? 'cloud' : api_url,
    max_retries: 3,
    file_save_path: 'string',
    installed_mcp: 'string',
    status: HISTORY_STATUS_ONGOING,
    tokens: 0,
  };
}

/** Forgets a task that never started its work, also in the cloud's history, which may have it already. */
export function deleteUnstartedTask(taskId: string): void {
  // Read before the local record is deleted, because the id for the cloud's record comes from
  // there.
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
