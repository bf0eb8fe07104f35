import { inParallel } from '#api/in-parallel.ts';
import type { MemoryScopeSummary, MemoryScopeType } from '#api/memory.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { listActiveSpaces } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import {
  listUsedSpaceProjects,
  type ProjectsBySpaceId,
} from '#page/foundation/spaces/visible-projects.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { fetchMemoryEntries, fetchMemoryScopeSummaries, toScope } from './memory-api.ts';

/** A Space or session that may have notes. */
interface MemoryPlace {
  scopeId: string;
  spaceId: string;
  name: string;
  updatedAt: number;
  /** Only for a session: the name of its Space. */
  parentName?: string;
  /** Only for a Space. */
  sessionCount?: number;
}

export interface DirectoryRow extends MemoryPlace {
  noteCount: number;
  tokens: number;
  limit: number;
}

const MAX_CONCURRENT = 4;

export function listMemoryScopes(
  type: 'space' | 'project',
  stored: { spaces: Record<string, Space>; projectsBySpaceId: ProjectsBySpaceId },
): MemoryPlace[] {
  const { projectsBySpaceId } = stored;
  return listActiveSpaces(stored).flatMap(({ id: spaceId, name, updatedAt }): MemoryPlace[] => {
    const sessions = listUsedSpaceProjects(projectsBySpaceId, spaceId);
    if (type === 'space') {
      return [{ scopeId: spaceId, spaceId, name, updatedAt, sessionCount: sessions.length }];
    }
    return sessions.map((session) => ({
      scopeId: session.id,
      spaceId,
      name: session.name,
      updatedAt: session.updatedAt,
      parentName: name,
    }));
  });
}

/** How many tokens are left for the user's personal notes. */
export async function measureMemoryLeft(userId: number): Promise<number> {
  const [summary] = await loadScopeSummaries('user', [String(userId)]);
  const { token_limit = 0, current_token_count = 0 } = summary?.scope_state ?? {};
  return Math.max(0, token_limit - current_token_count);
}

/** Older backends can't count the notes of many scopes at once. */
export async function loadScopeSummaries(
  type: MemoryScopeType,
  ids: string[],
): Promise<MemoryScopeSummary[]> {
  try {
    const { items } = await fetchMemoryScopeSummaries(ids.map((id) => toScope(type, id)));
    return items;
  } catch (error) {
    if (!isNotFound(error)) throw error;
  }
  const found: MemoryScopeSummary[] = [];
  await inParallel(ids, MAX_CONCURRENT, async (id) => {
    const scope = toScope(type, id);
    const { items, scope_state } = await fetchMemoryEntries(scope);
    found.push({ ...scope, entry_count: items.length, scope_state });
  });
  return found;
}

/** Those that fit the search, the ones with the most notes first. */
export function visibleRows(rows: DirectoryRow[], search: string): DirectoryRow[] {
  return rows
    .filter(({ name, parentName = '' }) => matchesSearch(search, name, parentName))
    .sort(
      (a, b) =>
        b.noteCount - a.noteCount || b.updatedAt - a.updatedAt || a.name.localeCompare(b.name),
    );
}

/** The home page with the notes of one Space or session. */
export function memoryScopeHref({ spaceId, scopeId }: MemoryPlace): string {
  const path = spaceDetailPath(spaceId, 'memory');
  if (scopeId === spaceId) return path;
  return `${path}&memoryScope=project&projectId=${encodeURIComponent(scopeId)}`;
}
