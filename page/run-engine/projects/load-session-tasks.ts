import type { RunRecord } from '#api/backend.ts';
import type { SessionHistory, StoredHistory } from '#api/cloud.ts';
import { inParallel } from '#api/in-parallel.ts';
import { asRecord, firstText } from '#page/foundation/json-value.ts';
import { REQUESTS_AT_ONCE } from '#page/foundation/requests/connection.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { parseServerTime } from '#page/foundation/spaces/space-records.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { loadFromCloud } from '../chat/play-steps.ts';
import { actOnStep } from '../chat/reporting/run-effects.ts';
import { updateHistory } from '../chat/reporting/run-history.ts';
import { stepOfEvent } from '../chat/stream/journal-steps.ts';
import { takeJournal } from '../chat/stream/take-steps.ts';
import { hasTaskStream } from '../chat/stream/task-streams.ts';
import { isStoppedSummary } from '../chat/task/history-status.ts';
import {
  findRecorded,
  forgetRecorded,
  openRecorded,
  showRecorded,
} from '../chat/task/recorded-tasks.ts';
import type { ChatAttachment } from '../chat/task/task-types.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import {
  changeTaskRecord,
  deleteTaskRecord,
  getTaskRecord,
  isTaskDeleted,
  loadTaskRecords,
  saveTaskRecord,
} from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, isUnfinishedRun, runEventIngressRegistry } from '../events/index.ts';
import { stepTimestampMs } from '../events/run-event.ts';
import { journalAfter, readJournal } from '../events/run-journals.ts';
import { beginUnsent, mayStillBegin, resumeUnsent, sendUnsent } from './unsent-work.ts';

interface Sources {
  /** Null when the cloud can't be reached. */
  history(): Promise<SessionHistory | null>;
  /** Queues a waiting message from this computer's records, which the backend may not have. */
  queue(record: TaskRecord): void;
}

/** A session whose tasks are being loaded. */
interface LoadingSession {
  chat: ChatStore;
  /** By task; null while the backend can't be reached. */
  runs: Map<string, RunRecord> | null;
  /** The tasks that couldn't be loaded. */
  failed: Set<string>;
}

/**
 * Shows every task of a session: first what this computer knows, then what only the cloud has. Returns
 * whether that is all of them.
 */
export async function loadSessionTasks(
  chat: ChatStore,
  projectId: string,
  sources: Sources,
): Promise<boolean> {
  const all = await loadTaskRecords(projectId);
  const records = all.filter(({ isWaiting }) => !isWaiting);
  for (const record of all) if (record.isWaiting) sources.queue(record);
  // An older list could lack tasks that are in the records, and these would seem to be deleted.
  const listing = sources.history();
  const { runs } = await fetchProjectRuns(projectId).catch(() => ({ runs: null }));
  const session: LoadingSession = {
    chat,
    runs: runs && new Map(runs.map((run) => [run.run_id, run])),
    failed: new Set(),
  };
  await showKnownTasks(session, records);

  const history = await listing;
  if (history) await settleWithCloud(chat, records, history);
  // Runs at work may not have reached the cloud's list yet.
  const unlisted = (runs ?? []).filter(({ status }) => !history || isUnfinishedRun(status));
  const listed = [
    ...(history ? recordsOf(projectId, history) : []),
    ...recordsTakenByCloud(session, records, history),
    ...recordsOfRuns(projectId, unlisted),
  ];
  await showListedTasks(session, listed);

  beginLostTasks(session, records);
  for (const taskId of session.failed) showUnavailable(chat, taskId, listed);
  return Boolean(runs && history) && session.failed.size === 0;
}

/** Shows the tasks that this computer has records and journals of. */
async function showKnownTasks(session: LoadingSession, records: TaskRecord[]): Promise<void> {
  const { chat, runs } = session;
  const { activeTaskId, setActiveTaskId } = chat.getState();
  // Set before the task arrives, because screens look for the active one.
  const newest = records.findLast(({ taskId }) => runs?.has(taskId));
  if (newest && !activeTaskId) setActiveTaskId(newest.taskId);
  await Promise.all(
    records.map((record) => {
      if (isShown(chat, record)) return undefined;
      const run = runs?.get(record.taskId);
      if (run) return load(session, record, () => loadFromJournal(chat, record, run));
      // The backend doesn't know it, or can't be reached.
      return record.notice && void showRecorded(chat, record);
    }),
  );
}

/** Shows the other tasks of the list: from their journals if there are any, or else from the cloud. */
async function showListedTasks(session: LoadingSession, listed: ListedTask[]): Promise<void> {
  const { chat, runs, failed } = session;
  await inParallel(listed, REQUESTS_AT_ONCE, async ({ record, task }) => {
    const { taskId, done } = record;
    if (isShown(chat, record)) return;
    const run = runs?.get(taskId);
    if (run && !failed.has(taskId)) {
      await load(session, record, () => loadFromJournal(chat, record, run));
    }
    // The cloud can replace a journal that can't be read here, but not while the run is at work.
    const isHere = run && (!failed.has(taskId) || isUnfinishedRun(run.status));
    const isOnItsWay = runs && !run && !done?.includes('end') && mayStillBegin(record);
    if (isHere || isOnItsWay) return;
    const isStopped = record.stoppedAt || isStoppedSummary(task?.summary);
    const status = isStopped ? 'stopped' : (run?.status ?? 'completed');
    await load(session, record, () =>
      loadFromCloud(chat, record, status).catch((error) => {
        if (!record.stoppedAt || isLostConnection(error)) throw error;
        // The user stopped it before it began, so it has no steps.
        showRecorded(chat, record);
      }),
    );
  });
}

/** Begins tasks that never reached the backend because the page was closed, unless that is long ago. */
function beginLostTasks({ chat, runs, failed }: LoadingSession, records: TaskRecord[]): void {
  if (!runs) return;
  for (const record of records) {
    const { taskId } = record;
    const isKnown = isShown(chat, record) || isTaskDeleted(taskId);
    if (isKnown || hasTaskStream(taskId) || failed.has(taskId)) continue;
    if (mayStillBegin(record)) {
      showRecorded(chat, record);
      beginUnsent(chat, record).catch((error) =>
        console.error(`Failed to begin task ${taskId} after all:`, error),
      );
    } else {
      const notice = { text: translate('chat.run-no-final-response'), isFailure: true };
      showRecorded(chat, record.stoppedAt ? record : { ...record, notice });
    }
  }
}

function isShown(chat: ChatStore, { taskId }: TaskRecord): boolean {
  return findRecorded(taskId)?.chat === chat;
}

async function load(
  { failed }: LoadingSession,
  { taskId }: TaskRecord,
  read: () => Promise<void>,
): Promise<void> {
  try {
    await read();
    failed.delete(taskId);
  } catch (error) {
    console.error(`Failed to load task ${taskId}:`, error);
    failed.add(taskId);
  }
}

async function loadFromJournal(chat: ChatStore, record: TaskRecord, run: RunRecord): Promise<void> {
  const { projectId, taskId } = record;
  await readJournal(projectId, run);
  if (isTaskDeleted(taskId)) return;
  const known = getTaskRecord(taskId) ?? record;
  const events = journalAfter(taskId, 0);
  const said = events.find(({ event_type }) => event_type === 'user.message');
  const question = known.question || firstText(said?.payload.content);
  // Another account has used this computer since, or the task was started on another one.
  const attaches = known.attaches.length > 0 ? known.attaches : attachedNames(said?.payload);
  // The task is shown only once it is complete, so that nothing old seems to be starting.
  const task = openRecorded(chat, { ...known, question, attaches });
  takeJournal(task);
  // The page may have been closed before it could act on these steps.
  const missed = (['project_metadata', 'to_sub_tasks', 'end'] as const).filter(
    (step) => step === 'end' || !known.done?.some((deed) => deed === 'name' || deed === 'end'),
  );
  for (const step of missed) {
    const last = events.findLast(
      (event) => event.legacy_step === step && stepOfEvent(event)?.step === step,
    );
    if (last) void actOnStep(task, { step, data: last.payload });
  }
  if (known.resumeRequestId) {
    resumeUnsent(chat, known).catch((error) =>
      console.error(`Failed to resume task ${taskId} after all:`, error),
    );
  }
  if (isUnfinishedRun(run.status)) {
    // Without a record, the user could neither start its plan nor answer or stop it.
    if (!getTaskRecord(taskId)) void saveTaskRecord({ ...known, question, attaches });
    void sendUnsent(chat, known);
    runEventIngressRegistry.ensureLocal(projectId, taskId, { reconnect: true });
  }
}

/** The journal doesn't say where the files are. */
function attachedNames(message: Record<string, unknown> = {}): ChatAttachment[] {
  const files = message.display_attachments;
  if (!Array.isArray(files)) return [];
  return files.flatMap((file) => {
    const fileName = firstText(asRecord(file).file_name);
    return fileName ? { fileName, filePath: '' } : [];
  });
}

/** How long the cloud's list may lack a task that the cloud has accepted. */
const NEW_MS = 60_000;

interface ListedTask {
  record: TaskRecord;
  task?: StoredHistory;
}

/**
 * Returns the records of the tasks in the cloud's list, and creates those that this computer lacks.
 * Leaves out waiting messages, which are listed too if an earlier attempt to begin them failed.
 */
function recordsOf(projectId: string, { tasks = [] }: SessionHistory): ListedTask[] {
  return tasks
    .filter(({ task_id: id }) => id && !isTaskDeleted(id) && !getTaskRecord(id)?.isWaiting)
    .map((task, index) => {
      const { task_id: taskId, question, created_at, mode: sessionMode } = task;
      const historyId = String(task.id);
      const known = getTaskRecord(taskId);
      if (known) {
        // The cloud has created its record, but the answer got lost.
        if (!known.historyId) void changeTaskRecord(taskId, { historyId });
        return { record: known, task };
      }
      const record: TaskRecord = {
        taskId,
        projectId,
        // The newest comes first, also among those of one moment.
        createdAt: parseServerTime(created_at, 0) - index / 1000,
        question: question ?? '',
        attaches: [],
        sessionMode,
        answers: [],
        historyId,
        // The page that ran it has already named and reported it.
        done: ['end'],
      };
      void saveTaskRecord(record);
      return { record, task };
    });
}

/**
 * Returns the tasks that the cloud has accepted and can't list. It may still have their steps.
 */
function recordsTakenByCloud(
  { runs }: LoadingSession,
  records: TaskRecord[],
  history: SessionHistory | null,
): ListedTask[] {
  const mayLackTasks = !history || history.deleted_task_ids;
  if (!runs || !mayLackTasks) return [];
  const listed = new Set(history?.tasks.map(({ task_id }) => task_id));
  return records
    .filter(({ taskId, historyId }) => historyId && !listed.has(taskId) && !isTaskDeleted(taskId))
    .map((record) => ({ record }));
}

/** For runs that only this computer's backend knows. Their journals tell what the user asked. */
function recordsOfRuns(projectId: string, runs: RunRecord[]): ListedTask[] {
  return runs
    .filter(({ run_id }) => !getTaskRecord(run_id) && !isTaskDeleted(run_id))
    .map(({ run_id: taskId, created_at }) => ({
      record: {
        taskId,
        projectId,
        createdAt: stepTimestampMs(created_at) ?? 0,
        question: '',
        attaches: [],
        answers: [],
        done: ['end'],
      },
    }));
}

/** Drops what the user has deleted on another device, and sends the cloud what earlier versions have left. */
async function settleWithCloud(
  chat: ChatStore,
  records: TaskRecord[],
  { tasks = [], deleted_task_ids: deleted }: SessionHistory,
): Promise<void> {
  const listed = new Set(tasks.map(({ task_id }) => task_id));
  for (const { taskId, historyId, createdAt, unsaved } of records) {
    const isNew = Date.now() - createdAt < NEW_MS;
    const isDeleted = deleted ? deleted.includes(taskId) : historyId && !isNew;
    if (isDeleted && !listed.has(taskId)) {
      chat.getState().removeTask(taskId);
      await deleteTaskRecord(taskId);
    } else if (unsaved) {
      updateHistory(taskId, unsaved.change);
      void changeTaskRecord(taskId, { unsaved: undefined });
    }
  }
}

function showUnavailable(chat: ChatStore, taskId: string, listed: ListedTask[]): void {
  const record =
    getTaskRecord(taskId) ?? listed.find((one) => one.record.taskId === taskId)?.record;
  if (!record) return;
  // The next attempt starts from scratch.
  forgetRecorded(taskId);
  const notice = { text: translate('chat.legacy-task-replay-unavailable'), isFailure: false };
  showRecorded(chat, { ...record, notice });
  forgetRecorded(taskId);
}
