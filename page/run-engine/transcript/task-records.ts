import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { registerUserCache } from '#page/foundation/account/user-caches.ts';
import type { TaskRecord } from './task-record.ts';

/** In place of a record that the user has deleted: what the cloud still lists must not bring it back. */
interface Tombstone {
  taskId: string;
  projectId: string;
  isDeleted: true;
}

type Entry = TaskRecord | Tombstone;

interface RecordsSchema extends DBSchema {
  tasks: {
    key: [userId: number, projectId: string, taskId: string];
    value: Entry;
  };
}

type Listener = (record: TaskRecord) => void;

/**
 * The page's own records of one user's tasks. A change counts at once, also for the other tabs; the
 * returned promise tells when it outlasts the page.
 */
export class TaskRecords {
  private readonly entries = new Map<string, Entry>();
  private readonly listeners = new Set<Listener>();
  private readonly otherTabs = openChannel();

  constructor(private readonly userId: number) {
    this.otherTabs?.addEventListener('message', ({ data }: MessageEvent<[number, Entry]>) => {
      const [userId, entry] = data;
      if (userId === this.userId) this.take(entry);
    });
  }

  /** Whatever is known of the session's tasks, the oldest first. */
  async load(projectId: string): Promise<TaskRecord[]> {
    const range = IDBKeyRange.bound([this.userId, projectId], [this.userId, projectId, []]);
    const saved = await openDatabase()
      .then((database) => database.getAll('tasks', range))
      .catch(() => []);
    for (const entry of saved) {
      // What has changed since is newer than what was read.
      if (!this.entries.has(entry.taskId)) this.entries.set(entry.taskId, entry);
    }
    return [...this.entries.values()]
      .filter((entry): entry is TaskRecord => entry.projectId === projectId && !isDeleted(entry))
      .sort((one, other) => one.createdAt - other.createdAt);
  }

  get(taskId: string): TaskRecord | undefined {
    const entry = this.entries.get(taskId);
    return entry && !isDeleted(entry) ? entry : undefined;
  }

  isDeleted(taskId: string): boolean {
    const entry = this.entries.get(taskId);
    return entry !== undefined && isDeleted(entry);
  }

  save(record: TaskRecord): Promise<void> {
    return this.write(record);
  }

  async change(taskId: string, change: Partial<TaskRecord>): Promise<void> {
    const record = this.get(taskId);
    if (record) await this.write({ ...record, ...change });
  }

  delete(projectId: string, taskId: string): Promise<void> {
    return this.write({ projectId, taskId, isDeleted: true });
  }

  /** Returns a function that stops listening. */
  subscribe(listener: Listener): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  close(): void {
    this.listeners.clear();
    this.otherTabs?.close();
  }

  private async write(entry: Entry): Promise<void> {
    this.take(entry);
    this.otherTabs?.postMessage([this.userId, entry]);
    try {
      const database = await openDatabase();
      await database.put('tasks', entry, [this.userId, entry.projectId, entry.taskId]);
    } catch (error) {
      // The page goes on without: only a reload would miss it.
      console.warn(`Could not keep the record of task ${entry.taskId}:`, error);
    }
  }

  private take(entry: Entry): void {
    this.entries.set(entry.taskId, entry);
    if (isDeleted(entry)) return;
    for (const listener of this.listeners) listener(entry);
  }
}

function isDeleted(entry: Entry): entry is Tombstone {
  return 'isDeleted' in entry;
}

function openChannel(): BroadcastChannel | null {
  return typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('quelix:tasks');
}

let database: Promise<IDBPDatabase<RecordsSchema>> | undefined;

function openDatabase(): Promise<IDBPDatabase<RecordsSchema>> {
  database ??= openDB<RecordsSchema>('quelix-tasks', 1, {
    upgrade: (created) => void created.createObjectStore('tasks'),
    // Another tab wants to change or delete it.
    blocking: (_current, _wanted, event) => (event.target as IDBDatabase).close(),
    terminated: forgetDatabase,
  }).catch((error) => {
    forgetDatabase();
    throw error;
  });
  return database;
}

function forgetDatabase(): void {
  database = undefined;
}

registerUserCache(async (userId) => {
  const range = IDBKeyRange.bound([userId], [userId, []]);
  await (await openDatabase()).delete('tasks', range);
});
