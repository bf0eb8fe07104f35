import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { forgetUnsent } from '#page/foundation/requests/outbox.ts';
import { openTabChannel } from '#page/foundation/tab-channel.ts';
import type { TaskRecord } from './task-record.ts';

type Key = [userId: number, projectId: string, taskId: string];

/** A deleted task keeps its entry, so that it doesn't come back while the cloud still lists it. */
type Entry = TaskRecord & { isDeleted?: true };

interface RecordsSchema extends DBSchema {
  tasks: { key: Key; value: Entry };
}

/** `isForeign` when another tab has written it. */
type Listener = (record: TaskRecord, isForeign: boolean) => void;
type DeletionListener = (record: TaskRecord) => void;

/** By task; those of one user. */
const entries = new Map<string, Entry>();
const listeners = new Set<Listener>();
const deletionListeners = new Set<DeletionListener>();
const keptListeners = new Set<(record: TaskRecord) => void>();

export function onTaskRecord(listener: Listener): void {
  listeners.add(listener);
}

/** Calls the listener when another tab has deleted a task. */
export function onTaskDeleted(listener: DeletionListener): void {
  deletionListeners.add(listener);
}

/** Call this early: the first message must not wait for the database. */
export function prepareTaskRecords(): void {
  // Without it the page works too, until it is reloaded.
  if (typeof indexedDB === 'undefined') return;
  addEventListener('pagehide', keepLateChanges);
  openDatabase().catch(() => {});
}

/** Calls the listener whenever a task's record has reached the disk. Returns a function that stops it. */
export function onTaskKept(listener: (record: TaskRecord) => void): () => void {
  keptListeners.add(listener);
  return () => void keptListeners.delete(listener);
}

export function getTaskRecord(taskId: string): TaskRecord | undefined {
  const entry = entries.get(taskId);
  return entry?.isDeleted ? undefined : entry;
}

export function isTaskDeleted(taskId: string): boolean {
  return entries.get(taskId)?.isDeleted === true;
}

/** Whether the session's last request was withdrawn. Automations ask for something else. */
export function isRequestWithdrawn(projectId: string): boolean {
  let last: Entry | undefined;
  for (const entry of entries.values()) {
    const isRequest = !entry.isWaiting && (!entry.executionId || entry.isWithdrawn);
    if (entry.projectId !== projectId || !isRequest) continue;
    if (!last || entry.createdAt >= last.createdAt) last = entry;
  }
  return last?.isWithdrawn === true;
}

/** Whatever is known of the session's tasks, the oldest first. */
export async function loadTaskRecords(projectId: string): Promise<TaskRecord[]> {
  try {
    const range = IDBKeyRange.bound([userId(), projectId], [userId(), projectId, []]);
    for (const entry of await (await openDatabase()).getAll('tasks', range)) {
      // An entry in memory is newer than the one that was read.
      if (!entries.has(entry.taskId)) entries.set(entry.taskId, entry);
    }
  } catch (error) {
    console.warn(`Could not read the records of session ${projectId}:`, error);
  }
  return recordsOf(projectId);
}

function recordsOf(projectId: string): TaskRecord[] {
  return [...entries.values()]
    .filter((entry) => entry.projectId === projectId && !entry.isDeleted)
    .sort((one, other) => one.createdAt - other.createdAt);
}

/** Whether the session had begun before this task. */
export function hasEarlierTask(projectId: string, taskId: string): boolean {
  const first = firstTaskOf(projectId);
  return first !== undefined && first.taskId !== taskId;
}

/** The oldest of its tasks that are known here. A waiting message isn't one yet. */
export function firstTaskOf(projectId: string): TaskRecord | undefined {
  return recordsOf(projectId).find(({ isWaiting }) => !isWaiting);
}

/** Reads one task's record, without those of the whole session. */
export async function loadTaskRecord(projectId: string, taskId: string): Promise<void> {
  if (entries.has(taskId)) return;
  try {
    const entry = await (await openDatabase()).get('tasks', [userId(), projectId, taskId]);
    if (entry && !entries.has(taskId)) entries.set(taskId, entry);
  } catch (error) {
    console.warn(`Could not read the record of task ${taskId}:`, error);
  }
}

/** Takes effect at once. The returned promise resolves when the record is on disk. */
export function saveTaskRecord(record: TaskRecord): Promise<void> {
  // A task that is begun again has its record in the cloud already.
  const { historyId } = getTaskRecord(record.taskId) ?? {};
  const entry = { ...(historyId && { historyId }), ...record };
  return write(entry, () => entry);
}

/** Does nothing for a task that has no record. */
export async function changeTaskRecord(taskId: string, change: Partial<Entry>): Promise<void> {
  const known = getTaskRecord(taskId);
  if (!known) return;
  const late: LateChange = { key: keyOf(known), change };
  lateChanges.add(late);
  // Another tab may have changed something else.
  await write({ ...known, ...change }, (saved) => ({ ...(saved ?? known), ...change }));
  lateChanges.delete(late);
}

export function deleteTaskRecord(taskId: string): Promise<void> {
  const erased = { question: '', attaches: [], answers: [] };
  const gone = { plan: undefined, planDraft: undefined, formDraft: undefined, unsaved: undefined };
  forgetUnsent(taskId);
  return changeTaskRecord(taskId, { isDeleted: true, ...erased, ...gone });
}

export async function deleteTaskRecords(projectId: string): Promise<void> {
  for (const { taskId } of await loadTaskRecords(projectId)) void deleteTaskRecord(taskId);
}

/**
 * Whether this tab is the first to do it, and therefore the one that does. False for a task without a record,
 * for which nothing is left to do.
 */
export async function claimForTask(taskId: string, deed: string): Promise<boolean> {
  const known = getTaskRecord(taskId);
  if (!known || known.done?.includes(deed)) return false;
  const done = [...(known.done ?? []), deed];
  let isFirst = true;
  await write({ ...known, done }, (saved = known) => {
    isFirst = !saved.done?.includes(deed);
    return { ...saved, done: isFirst ? [...(saved.done ?? []), deed] : saved.done };
  });
  return isFirst;
}

/** As it stands on disk: another tab's change may still be on its way to this one. */
export async function readTaskRecord(taskId: string): Promise<TaskRecord | undefined> {
  const known = getTaskRecord(taskId);
  if (!known) return undefined;
  try {
    return (await (await openDatabase()).get('tasks', keyOf(known))) ?? known;
  } catch {
    return known;
  }
}

async function write(entry: Entry, merge: (saved: Entry | undefined) => Entry): Promise<void> {
  // Before anything is awaited: the user may sign out meanwhile.
  const key = keyOf(entry);
  take(entry);
  otherTabs.post(entry);
  try {
    const transaction = (await openDatabase()).transaction('tasks', 'readwrite');
    await transaction.store.put(merge(await transaction.store.get(key)), key);
    await transaction.done;
    for (const listener of [...keptListeners]) listener(entry);
  } catch (error) {
    // The page works without it. Only a reload would lose the change.
    console.warn(`Could not keep the record of task ${entry.taskId}:`, error);
  }
}

function take(entry: Entry, isForeign = false): void {
  entries.set(entry.taskId, entry);
  if (!entry.isDeleted) for (const listener of listeners) listener(entry, isForeign);
  else if (isForeign) for (const listener of deletionListeners) listener(entry);
}

function keyOf({ projectId, taskId }: TaskRecord): Key {
  return [userId(), projectId, taskId];
}

function userId(): number {
  return getAuthStore().user_id ?? 0;
}

const otherTabs = openTabChannel<Entry>('tasks', (entry) => take(entry, true));

let database: Promise<IDBPDatabase<RecordsSchema>> | undefined;

function openDatabase(): Promise<IDBPDatabase<RecordsSchema>> {
  database ??= openDB<RecordsSchema>('quelix-tasks', 1, {
    upgrade: (created) => void created.createObjectStore('tasks'),
    // Another tab wants to change or delete it.
    blocking: (_current, _wanted, event) => (event.target as IDBDatabase).close(),
    terminated: forgetDatabase,
  })
    .then(async (opened) => {
      await writeLateChanges(opened);
      return opened;
    })
    .catch((error) => {
      forgetDatabase();
      throw error;
    });
  return database;
}

function forgetDatabase(): void {
  database = undefined;
}

interface LateChange {
  key: Key;
  change: Partial<Entry>;
}

/** Changes that aren't in the database yet. A page that is closed doesn't wait for them. */
const lateChanges = new Set<LateChange>();
const LATE_CHANGES_KEY = 'quelix:late-task-changes';

function keepLateChanges(): void {
  if (lateChanges.size === 0) return;
  // JSON has no `undefined`, which stands for a removed field.
  const kept = [...lateChanges].map(({ key, change }) => [key, Object.entries(change)]);
  try {
    sessionStorage.setItem(LATE_CHANGES_KEY, JSON.stringify(kept));
  } catch (error) {
    console.warn('The last changes of tasks could not be kept:', error);
  }
}

/** Writes the changes that the previous page left behind. */
async function writeLateChanges(opened: IDBPDatabase<RecordsSchema>): Promise<void> {
  const text = sessionStorage.getItem(LATE_CHANGES_KEY);
  if (!text) return;
  try {
    const { store, done } = opened.transaction('tasks', 'readwrite');
    for (const [key, fields] of JSON.parse(text) as [Key, [string, unknown][]][]) {
      const change = fields.map(([name, value]) => [name, value ?? undefined]);
      const saved = await store.get(key);
      // The text of a task without a record is still in the composer.
      if (saved) await store.put({ ...saved, ...Object.fromEntries(change) }, key);
    }
    await done;
  } catch (error) {
    console.warn('The last changes of tasks could not be read:', error);
  }
  sessionStorage.removeItem(LATE_CHANGES_KEY);
}

registerUserCache(async (id) => {
  entries.clear();
  if (typeof indexedDB === 'undefined') return;
  await (await openDatabase()).delete('tasks', IDBKeyRange.bound([id], [id, []]));
});
