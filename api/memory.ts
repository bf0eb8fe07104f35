/** Whom the notes belong to: the id names a user, a Space or a session. */
export type MemoryScopeType = 'user' | 'space' | 'project';

export interface MemoryScope {
  scope_type: MemoryScopeType;
  scope_id: string;
}

export const MEMORY_ENTRY_KINDS = [
  'fact',
  'decision',
  'constraint',
  'preference',
  'todo',
  'lesson',
] as const;
export type MemoryKind = (typeof MEMORY_ENTRY_KINDS)[number];

/** Where a note comes from. */
type MemoryTrust =
  | 'user_confirmed'
  | 'user_asserted'
  | 'system_verified'
  | 'tool_observed'
  | 'external_untrusted'
  | 'model_inferred'
  | 'legacy_unverified';

/** A note that agents are given with their tasks. */
export interface MemoryEntry {
  memory_id: string;
  /** A change names the version that it was made to. */
  version: number;
  content: string;
  /** Other backends may know more kinds and origins. */
  kind: MemoryKind | (string & {});
  priority: number;
  sensitivity: string;
  source_refs: string[];
  source_trust: MemoryTrust | (string & {});
  created_by: string;
  /** Greater for newer ones. */
  created_at: number;
  confirmed_by_user: boolean;
  pinned_by_user: boolean;
  /** Set while it is archived. */
  deleted_at?: number | null;
}

export interface MemoryScopeState extends MemoryScope {
  /** A change of the settings names the revision that it was made to. */
  revision: number;
  /** Agents may add notes. */
  capture_enabled: boolean;
  /** Agents get the notes. */
  use_enabled: boolean;
  token_limit: number;
  current_token_count: number;
}

interface MemoryEntryList {
  items: MemoryEntry[];
  scope_state: MemoryScopeState;
  /** Absent when the notes stay on this computer. */
  sync_status?: { state: string };
}

export interface MemoryScopeSummary extends MemoryScope {
  entry_count: number;
  scope_state: MemoryScopeState;
}

/** A note that was changed here and on another device. */
export interface MemoryReconciliationItem {
  reconciliation_id: string;
  local_entry: Partial<MemoryEntry>;
  cloud_entry: Partial<MemoryEntry>;
}

interface MemoryChange {
  /** Repeated with the same id, a change is made only once. */
  request_id: string;
  reason: string;
}

export type MemoryEntryAction = MemoryChange & { expected_version: number };
export type NewMemoryEntry = MemoryChange & Pick<MemoryEntry, 'content' | 'kind'>;
export type MemoryEntryEdit = MemoryEntryAction &
  Pick<MemoryEntry, 'content' | 'kind' | 'priority' | 'sensitivity' | 'source_refs'>;

export interface MemorySettingsChange {
  expected_revision: number;
  capture_enabled?: boolean;
  use_enabled?: boolean;
}

/** Part of the local backend's requests. */
export interface MemoryRequests {
  'GET /memory/entries': {
    query: MemoryScope & { include_deleted: boolean };
    answer: MemoryEntryList;
  };
  'POST /memory/entries': { query: MemoryScope; body: NewMemoryEntry; answer: MemoryEntry };
  'PATCH /memory/entries/{memoryId}': { body: MemoryEntryEdit; answer: MemoryEntry };
  'DELETE /memory/entries/{memoryId}': { body: MemoryEntryAction; answer: MemoryEntry };
  'POST /memory/entries/{memoryId}/restore': { body: MemoryEntryAction; answer: MemoryEntry };
  'POST /memory/entries/{memoryId}/confirm': { body: MemoryEntryAction; answer: MemoryEntry };
  'POST /memory/entries/{memoryId}/pin': { body: MemoryEntryAction; answer: MemoryEntry };
  'POST /memory/scopes/summaries': {
    body: { scopes: MemoryScope[] };
    answer: { items: MemoryScopeSummary[] };
  };
  'PATCH /memory/scopes/{type}/{id}/settings': {
    body: MemorySettingsChange;
    answer: MemoryScopeState;
  };
  'POST /memory/scopes/{type}/{id}/consolidate': { body: MemoryChange; answer: object };
  'GET /memory/reconciliation': {
    query: MemoryScope;
    answer: { items: MemoryReconciliationItem[] };
  };
  'POST /memory/reconciliation/{reconciliationId}/resolve': {
    body: { decision: 'local' | 'cloud' };
    answer: object;
  };
}
