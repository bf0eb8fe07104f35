import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import type { ChatTask } from '../chat/task/task-types.ts';

/** The tasks of a session as they stood when it was last read whole, so that it opens at once. */
export interface ProjectCacheEntry {
  /** The newest task on the cloud at that time, in epoch milliseconds. */
  serverUpdatedAt: number | null;
  /** The newest change among the runs of this computer, as its journal tells the time. */
  localCanonicalUpdatedAt: number | null;
  /** In their order. */
  taskIds: string[];
  tasks: Record<string, { taskState: ChatTask }>;
  projectName: string;
}

interface CacheSchema extends DBSchema {
  projectCache: {
    key: string;
    value: ProjectCacheEntry & { savedAt: number };
    indexes: { savedAt: number };
  };
}

const STORE = 'projectCache';
/** Tasks may hold pictures: the sessions read longest ago make room. */
const MAX_ENTRIES = 200;

let database: Promise<IDBPDatabase<CacheSchema>> | undefined;

export function projectCacheKey(userId: number, projectId: string): string {
  return `${userId}|${projectId}`;
}

export async function readProjectCache(key: string): Promise<ProjectCacheEntry | undefined> {
  return (await openCache()).get(STORE, key);
}

export async function discardProjectCache(key: string): Promise<void> {
  await (await openCache()).delete(STORE, key);
}

export async function writeProjectCache(key: string, entry: ProjectCacheEntry): Promise<void> {
  const transaction = (await openCache()).transaction(STORE, 'readwrite');
  const { store } = transaction;
  await store.put({ ...entry, savedAt: Date.now() }, key);
  const excess = (await store.count()) - MAX_ENTRIES;
  const oldest = excess > 0 ? await store.index('savedAt').getAllKeys(null, excess) : [];
  await Promise.all(oldest.map((one) => store.delete(one)));
  await transaction.done;
}

export async function clearProjectCache(userId: number): Promise<void> {
  const prefix = projectCacheKey(userId, '');
  await (await openCache()).delete(STORE, IDBKeyRange.bound(prefix, `${prefix}\uffff`));
}

function openCache(): Promise<IDBPDatabase<CacheSchema>> {
  database ??= openDB<CacheSchema>('quelix', 1, {
    upgrade: (created) => void created.createObjectStore(STORE).createIndex('savedAt', 'savedAt'),
    // Another window wants to change or delete it.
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
