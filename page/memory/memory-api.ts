/*
 * Sends the requests about notes and their scopes to the local backend, and passes each answer
 * through `requireAccepted` before the caller gets it. Changes to notes carry a fresh request id
 * and a reason, and those to an existing note also the version that the caller knows. Settings
 * carry the revision of their scope instead. This lets the backend refuse a change that rests on
 * an outdated state.
 */
import type {
  MemoryEntry,
  MemoryKind,
  MemoryScope,
  MemoryScopeState,
  MemoryScopeType,
} from '#api/memory.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import {
  localDelete,
  localGet,
  localPatch,
  localPost,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';

export function toScope(scopeType: MemoryScopeType, scopeId: string): MemoryScope {
  return { scope_type: scopeType, scope_id: scopeId };
}

export function fetchMemoryEntries(scope: MemoryScope, includeDeleted = false) {
  return unlessRefused(localGet('/memory/entries', { ...scope, include_deleted: includeDeleted }));
}

export function fetchMemoryScopeSummaries(scopes: MemoryScope[]) {
  return unlessRefused(localPost('/memory/scopes/summaries', { scopes }));
}

export function fetchMemoryReconciliation(scope: MemoryScope) {
  return unlessRefused(localGet('/memory/reconciliation', scope));
}

/**
 * The decision goes out alone, without the request id, reason and version that changes to a note
 * carry.
 */
export function resolveMemoryReconciliation(reconciliationId: string, decision: 'local' | 'cloud') {
  const path = at('/memory/reconciliation/{reconciliationId}/resolve', { reconciliationId });
  return unlessRefused(localPost(path, { decision }));
}

/**
 * These are also the field names in the request and in the scope's state, so settings can be
 * spread into either.
 */
export type MemorySetting = 'capture_enabled' | 'use_enabled';

/**
 * Switches left out of `settings` are not sent: turning on capturing at revision 0 sends
 * `expected_revision: 0` and `capture_enabled: true`.
 */
export function updateMemoryScopeSettings(
  scope: MemoryScope,
  expectedRevision: MemoryScopeState['revision'],
  settings: { [Setting in MemorySetting]?: boolean },
) {
  const path = at('/memory/scopes/{type}/{id}/settings', placesOf(scope));
  return unlessRefused(localPatch(path, { expected_revision: expectedRevision, ...settings }));
}

export function consolidateMemoryScope(scope: MemoryScope) {
  const path = at('/memory/scopes/{type}/{id}/consolidate', placesOf(scope));
  return unlessRefused(localPost(path, change('Organized in Memory Center')));
}

export function createMemoryEntry(
  scope: MemoryScope,
  entry: { content: string; kind: MemoryKind },
) {
  const path = at('/memory/entries', {}, scope);
  return unlessRefused(localPost(path, { ...change('Created in Memory Center'), ...entry }));
}

/**
 * Only the content is new; the other fields go back as they are in `entry`. It must be the note as
 * the user saw it, since its version decides whether a change made elsewhere is noticed.
 */
export function updateMemoryEntry(entry: MemoryEntry, content: string) {
  const { kind, priority, sensitivity, source_refs } = entry;
  return unlessRefused(
    localPatch(pathOf(entry), {
      ...changeOf(entry, 'Edited in Memory Center'),
      content,
      kind,
      priority,
      sensitivity,
      source_refs,
    }),
  );
}

/**
 * The note can be brought back with `restoreMemoryEntry`, and is listed when deleted ones are
 * asked for.
 */
export function archiveMemoryEntry(entry: MemoryEntry) {
  return unlessRefused(localDelete(pathOf(entry), changeOf(entry, 'Archived in Memory Center')));
}

export function restoreMemoryEntry(entry: MemoryEntry) {
  const path = at('/memory/entries/{memoryId}/restore', { memoryId: entry.memory_id });
  return unlessRefused(localPost(path, changeOf(entry, 'Restored in Memory Center')));
}

export function confirmMemoryEntry(entry: MemoryEntry) {
  const path = at('/memory/entries/{memoryId}/confirm', { memoryId: entry.memory_id });
  return unlessRefused(localPost(path, changeOf(entry, 'Confirmed in Memory Center')));
}

export function pinMemoryEntry(entry: MemoryEntry) {
  const path = at('/memory/entries/{memoryId}/pin', { memoryId: entry.memory_id });
  return unlessRefused(localPost(path, changeOf(entry, 'Pinned in Memory Center')));
}

function pathOf({ memory_id }: MemoryEntry) {
  return at('/memory/entries/{memoryId}', { memoryId: memory_id });
}

/**
 * Renames the fields to the places `{type}` and `{id}` in the paths of a scope.
 */
function placesOf({ scope_type, scope_id }: MemoryScope) {
  return { type: scope_type, id: scope_id };
}

function changeOf({ version }: MemoryEntry, reason: string) {
  return { ...change(reason), expected_version: version };
}

/**
 * Each call makes a new id, so calling a function above again counts as another request.
 */
function change(reason: string) {
  return { request_id: uniqueId(), reason };
}

/**
 * A request that fails by itself rejects at the `await`, and its own error reaches the caller.
 */
async function unlessRefused<Answer>(request: Promise<Answer>): Promise<Answer> {
  return requireAccepted(await request, 'The notes could not be reached');
}
