import type { RunRecord } from '#api/backend.ts';
import type { SessionHistory } from '#api/cloud.ts';
import { inParallel } from '#api/in-parallel.ts';
import { asRecord, firstText } from '#page/foundation/json-value.ts';
import { REQUESTS_AT_ONCE } from '#page/foundation/requests/connection.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore, ListedTask } from '../chat/chat-state.ts';
import { loadFromCloud } from '../chat/play-steps.ts';
import { actOnStep } from '../chat/reporting/run-effects.ts';
import { updateHistory } from '../chat/reporting/run-history.ts';
import { stepOfEvent } from '../chat/stream/journal-steps.ts';
import { takeJournal } from '../chat/stream/take-steps.ts';
import { hasTaskStream } from '../chat/stream/task-streams.ts';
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
import { journalAfter, readJournal } from '../events/run-journals.ts';
import { TASKS_AT_ONCE } from '../events/run-list.ts';
import { listTasks } from './list-tasks.ts';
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
 * Shows the newest tasks of a session: first what this computer knows, then what only the cloud has. The
 * older ones are only listed: see `showOlderTasks`. Returns whether nothing is missing.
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
  const session = await beginLoading(chat, projectId);
  const { runs, failed } = session;
  const known = chooseTasks(session, records);
  await showKnownTasks(
    session,
    records.filter(({ taskId }) => known.has(taskId)),
  );

  const history = await listing;
  if (history) await settleWithCloud(chat, records, history);
  const tasks = listTasks(projectId, { records, history, runs: runs && [...runs.values()] });
  const chosen = chooseTasks(
    session,
    tasks.map(({ record }) => record),
  );
  await showTasks(
    session,
    tasks.filter(({ record }) => chosen.has(record.taskId)),
  );
  const older = tasks.filter(({ record }) => !chosen.has(record.taskId));
  chat.setState({ olderTasks: older });
  return Boolean(runs && history) && failed.size === 0;
}

/** Shows tasks that so far were only listed. Returns whether all of them could be loaded. */
export async function showOlderTasks(
  chat: ChatStore,
  projectId: string,
  older: ListedTask[],
): Promise<boolean> {
  const session = await beginLoading(chat, projectId);
  // They stay listed, and the next attempt may find the backend.
  if (!session.runs) return false;
  const tasks = older
    .filter(({ record }) => !isTaskDeleted(record.taskId))
    .map((task) => ({ ...task, record: getTaskRecord(task.record.taskId) ?? task.record }));
  await showTasks(session, tasks);
  const shown = new Set(older);
  chat.setState(({ olderTasks }) => ({ olderTasks: olderTasks.filter((one) => !shown.has(one)) }));
  return session.failed.size === 0;
}

async function beginLoading(chat: ChatStore, projectId: string): Promise<LoadingSession> {
  const { runs } = await fetchProjectRuns(projectId).catch(() => ({ runs: null }));
  return { chat, runs: runs && new Map(runs.map((run) => [run.run_id, run])), failed: new Set() };
}

/** Returns the ids of the tasks to load at once: the newest, those that are shown, and those that go on. */
function chooseTasks({ chat, runs }: LoadingSession, records: TaskRecord[]): Set<string> {
  const { tasks } = chat.getState();
  const isNeeded = (record: TaskRecord) => {
    const { taskId, resumeRequestId, done } = record;
    const status = runs?.get(taskId)?.status;
    const isBeginning = !status && !done?.includes('end') && mayStillBegin(record);
    const goesOn = isUnfinishedRun(status) || status === 'interrupted' || resumeRequestId;
    return taskId in tasks || goesOn || isBeginning;
  };
  const newestFirst = records.toSorted((one, other) => other.createdAt - one.createdAt);
  const chosen = newestFirst.filter((record, index) => index < TASKS_AT_ONCE || isNeeded(record));
  return new Set(chosen.map(({ taskId }) => taskId));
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

/** Shows the tasks that aren't shown yet, wherever their steps are. */
async function showTasks(session: LoadingSession, tasks: ListedTask[]): Promise<void> {
  const { chat, runs, failed } = session;
  const isStored = ({ taskId, historyId }: TaskRecord) => historyId || runs?.has(taskId);
  await showStoredTasks(
    session,
    tasks.filter(({ record }) => isStored(record)),
  );
  const records = tasks.map(({ record }) => record);
  beginLostTasks(session, records);
  for (const record of records) if (failed.has(record.taskId)) showUnavailable(chat, record);
}

/** Shows tasks from their journals if there are any, or else from the cloud. */
async function showStoredTasks(session: LoadingSession, tasks: ListedTask[]): Promise<void> {
  const { chat, runs, failed } = session;
  // The user sees the newest of them first.
  await inParallel(tasks.toReversed(), REQUESTS_AT_ONCE, async ({ record, isStopped }) => {
    const { taskId, historyId, done } = record;
    if (historyId && !getTaskRecord(taskId)) void saveTaskRecord(record);
    if (isShown(chat, record)) return;
    const run = runs?.get(taskId);
    if (run && !failed.has(taskId)) {
      await load(session, record, () => loadFromJournal(chat, record, run));
    }
    // The cloud can replace a journal that can't be read here, but not while the run is at work.
    const isHere = run && (!failed.has(taskId) || isUnfinishedRun(run.status));
    const isOnItsWay = runs && !run && !done?.includes('end') && mayStillBegin(record);
    if (isHere || isOnItsWay) return;
    const status = record.stoppedAt || isStopped ? 'stopped' : (run?.status ?? 'completed');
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

function showUnavailable(chat: ChatStore, listed: TaskRecord): void {
  const { taskId } = listed;
  const record = getTaskRecord(taskId) ?? listed;
  // The next attempt starts from scratch.
  forgetRecorded(taskId);
  const notice = { text: translate('chat.legacy-task-replay-unavailable'), isFailure: false };
  showRecorded(chat, { ...record, notice });
  forgetRecorded(taskId);
}
