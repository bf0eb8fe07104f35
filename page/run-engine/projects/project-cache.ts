import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import type { ChatTask } from '../chat/task/task-types.ts';

/** The tasks of a session when it was last loaded completely, so that it opens instantly. */
export interface ProjectCacheEntry {
  /** Time of the cloud's newest task back then, in epoch milliseconds. */
  serverUpdatedAt: number | null;
  /** When a run on this computer last changed, by the journal's clock. */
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
/** Tasks may contain pictures, so the oldest entries make room for new ones. */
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
