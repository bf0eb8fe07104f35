/*
 * Stores notes, settings and unsettled conflicts in three tables and enforces the rules for
 * changing them. Changes to an existing note by its id run through `change`, which recognises a
 * repeated request, compares versions and then stores the merged note; settling a conflict
 * bypasses it and stores directly. Texts that are added, edited or restored first pass
 * `checkContent`, which keeps a scope within its token limit. Table calls are synchronous, so no
 * other request in this process can come between a check and the write that relies on it. Scope
 * and request id stay in the stored record and are stripped from the entries handed out.
 */
import { randomUUID } from 'node:crypto';
import type {
  MemoryEntry,
  MemoryEntryAction,
  MemoryEntryEdit,
  MemoryReconciliationItem,
  MemoryScope,
  MemoryScopeState,
  MemoryScopeSummary,
  MemorySettingsChange,
  NewMemoryEntry,
} from '#api/memory.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';

/** Enough for thousands of short notes. */
const TOKEN_LIMIT = 100_000;
/**
 * Counted in UTF-16 units, not bytes. A note of exactly this length is accepted; in ASCII it takes
 * 2048 tokens.
 */
const LONGEST_NOTE = 8192;

interface StoredNote extends MemoryEntry, MemoryScope {
  /** The last request that changed the note, so that it isn't applied twice. */
  request_id: string;
}

type ScopeSettings = Pick<MemoryScopeState, 'revision' | 'capture_enabled' | 'use_enabled'>;

/** Until the user decides, agents can read the notes but not add any. */
const FIRST_SETTINGS: ScopeSettings = { revision: 0, capture_enabled: false, use_enabled: true };

/** Users also confirm what they change. */
const CONFIRMED = { confirmed_by_user: true, source_trust: 'user_confirmed' };

type StoredConflict = MemoryReconciliationItem & MemoryScope;

/** Who wrote a note, and whether the user has confirmed it. */
export type NoteOrigin = Pick<MemoryEntry, 'created_by' | 'source_trust' | 'confirmed_by_user'>;

/** The notes of every user, Space and session. */
export class Notes {
  private readonly notes;
  private readonly settings;
  private readonly conflicts;

  constructor(records: Records) {
    this.notes = records.table<StoredNote>('memory_notes');
    this.settings = records.table<ScopeSettings>('memory_settings');
    this.conflicts = records.table<StoredConflict>('memory_conflicts');
  }

  /** Newest first. */
  list(scope: MemoryScope, { withArchived = false } = {}): MemoryEntry[] {
    // Filtering makes a new array, so sorting it in place doesn't reorder the table's own.
    return this.notes
      .all()
      .filter((note) => isOf(note, scope) && (withArchived || !note.deleted_at))
      .sort((a, b) => b.created_at - a.created_at)
      .map(toEntry);
  }

  /**
   * Callers that already have the scope's notes pass them to save another pass over the table, and
   * those that need only the settings pass an empty array. Archived entries may be among them, as
   * they count for nothing.
   */
  state(scope: MemoryScope, entries = this.list(scope)): MemoryScopeState {
    return {
      ...scope,
      ...(this.settings.get(keyOf(scope)) ?? FIRST_SETTINGS),
      token_limit: TOKEN_LIMIT,
      current_token_count: entries.reduce(
        (sum, { content, deleted_at }) => sum + (deleted_at ? 0 : countTokens(content)),
        0,
      ),
    };
  }

  summaries(scopes: MemoryScope[]): MemoryScopeSummary[] {
    // Groups the live notes in one pass, rather than going through the table once for each scope.
    // The result follows the order of `scopes` and has an entry count of 0 for a scope without
    // notes.
    const live = new Map<string, StoredNote[]>();
    for (const note of this.notes.all()) {
      if (note.deleted_at) continue;
      const others = live.get(keyOf(note));
      if (others) others.push(note);
      else live.set(keyOf(note), [note]);
    }
    return scopes.map((scope) => {
      const entries = live.get(keyOf(scope)) ?? [];
      return { ...scope, entry_count: entries.length, scope_state: this.state(scope, entries) };
    });
  }

  add(
    scope: MemoryScope,
    { content, kind, request_id }: Omit<NewMemoryEntry, 'reason'>,
    origin: NoteOrigin,
  ): MemoryEntry {
    // Comes before the content check, so that a repeated request gets its note back even if that
    // very note has filled the memory.
    const made = this.notes.all().find((note) => isOf(note, scope) && isRepeated(note, request_id));
    if (made) return toEntry(made);
    this.checkContent(scope, content);
    const note: StoredNote = {
      ...scope,
      ...origin,
      memory_id: randomUUID(),
      version: 1,
      request_id,
      content,
      kind,
      priority: 0,
      sensitivity: 'normal',
      source_refs: [],
      created_at: Date.now(),
      pinned_by_user: false,
    };
    return this.store(note);
  }

  /**
   * The fields named here replace the stored ones, even where they are undefined, so the caller
   * has to send the whole note and not just what differs.
   */
  edit(
    id: string,
    { content, kind, priority, sensitivity, source_refs, ...action }: MemoryEntryEdit,
  ) {
    return this.change(id, action, (note) => {
      // Passing the present text makes only the growth count against the limit.
      this.checkContent(note, content, note.content);
      return { content, kind, priority, sensitivity, source_refs, ...CONFIRMED };
    });
  }

  /**
   * The record stays in the table with a date in `deleted_at`, which hides it from the normal list
   * and frees its tokens.
   */
  archive = (id: string, action: MemoryEntryAction) =>
    this.change(id, action, () => ({ deleted_at: Date.now() }));

  restore = (id: string, action: MemoryEntryAction) =>
    this.change(id, action, (note) => {
      // An archived note takes up no tokens, so its full size has to fit again.
      this.checkContent(note, note.content);
      // The key must be present: spread over the stored note, the undefined value overwrites the
      // date.
      return { deleted_at: undefined };
    });

  confirm = (id: string, action: MemoryEntryAction) => this.change(id, action, () => CONFIRMED);

  pin = (id: string, action: MemoryEntryAction) =>
    this.change(id, action, () => ({ pinned_by_user: true }));

  /**
   * `revision` does for settings what `version` does for notes. A scope with nothing stored counts
   * as revision 0, so its first change has to expect 0 and leaves 1.
   */
  changeSettings(scope: MemoryScope, change: MemorySettingsChange): MemoryScopeState {
    const { expected_revision, capture_enabled, use_enabled } = change;
    const now = this.settings.get(keyOf(scope)) ?? FIRST_SETTINGS;
    if (now.revision !== expected_revision) {
      throw changedMeanwhile(
        say('These settings were changed in another window. Look at them again.'),
      );
    }
    // With `??`, a setting that is left out keeps its value, while an explicit false is applied.
    this.settings.put(keyOf(scope), {
      revision: now.revision + 1,
      capture_enabled: capture_enabled ?? now.capture_enabled,
      use_enabled: use_enabled ?? now.use_enabled,
    });
    return this.state(scope);
  }

  /** Those with notes of their own. */
  sessions(): string[] {
    // Sessions are stored under the scope type `project`. The result has one id per note, archived
    // ones included, so an id can occur more than once.
    const isOfSession = (note: StoredNote) => note.scope_type === 'project';
    return this.notes.all().flatMap((note) => (isOfSession(note) ? note.scope_id : []));
  }

  /** Deletes the notes, and what the user decided about them. */
  remove(scope: MemoryScope): void {
    this.notes.removeWhere((note) => isOf(note, scope));
    this.conflicts.removeWhere((conflict) => isOf(conflict, scope));
    this.settings.remove(keyOf(scope));
  }

  /** Archives notes by agents that repeat another note. */
  consolidate(scope: MemoryScope, request_id: string): void {
    const kept = new Set<string>();
    // Keeps the note that the user wrote or marked, or else the oldest one.
    const notes = this.list(scope)
      .reverse()
      .sort((a, b) => weightOf(b) - weightOf(a));
    // The list is oldest first within each weight, because the sort is stable. The first note seen
    // with a key is therefore the one to keep.
    for (const note of notes) {
      const { content, kind, memory_id, version } = note;
      // The kind is part of the key, so the same text noted as two different kinds isn't a
      // duplicate.
      const key = `${kind} ${plainText(content)}`;
      // A repeat that the user confirmed or starred stays. Of two agent notes and two user notes
      // that say "i like tea", both user notes remain and both agent notes are archived.
      if (!kept.has(key)) kept.add(key);
      else if (weightOf(note) === 0) {
        this.archive(memory_id, { request_id, expected_version: version, reason: '' });
      }
    }
  }

  conflictsOf(scope: MemoryScope): MemoryReconciliationItem[] {
    return this.conflicts
      .all()
      .filter((one) => isOf(one, scope))
      .map(({ reconciliation_id, local_entry, cloud_entry }) => ({
        reconciliation_id,
        local_entry,
        cloud_entry,
      }));
  }

  /** Keeps one of two conflicting versions as the note's newest version. */
  settle(id: string, decision: 'local' | 'cloud'): void {
    const conflict = this.conflicts.get(id);
    if (!conflict) throw new Refused(404, say('This has been decided already'));
    const { local_entry, cloud_entry } = conflict;
    // Either version may lack the id of the note.
    const note = this.notes.get(local_entry.memory_id ?? cloud_entry.memory_id ?? '');
    // For `local`, the note stays as stored and only the conflict goes. The same happens if the
    // note no longer exists.
    if (note && decision === 'cloud') {
      // Without a cloud text the present one stays, but `deleted_at` is taken over as it is: a
      // date archives the note, and none makes it live. The raised version turns away windows that
      // still show the former one.
      const { content = note.content, deleted_at } = cloud_entry;
      this.store({ ...note, content, deleted_at, version: note.version + 1 });
    }
    this.conflicts.remove(id);
  }

  private change(
    id: string,
    { expected_version, request_id }: MemoryEntryAction,
    act: (note: StoredNote) => Partial<MemoryEntry>,
  ): MemoryEntry {
    const note = this.notes.get(id);
    if (!note) throw new Refused(404, say('This note no longer exists'));
    // Must precede the version check. The first run has already raised the version, so a repeat
    // with the old `expected_version` would be reported as a conflict.
    if (isRepeated(note, request_id)) return toEntry(note);
    if (note.version !== expected_version) {
      throw changedMeanwhile(say('This note was changed in another window. Look at it again.'));
    }
    // `act` may throw, and then nothing is stored. Version and request id come last so that its
    // result can't override them.
    return this.store({ ...note, ...act(note), version: note.version + 1, request_id });
  }

  private store(note: StoredNote): MemoryEntry {
    return toEntry(this.notes.put(note.memory_id, note));
  }

  /** `former` is the content to be replaced. */
  private checkContent(scope: MemoryScope, content: string, former = ''): void {
    if (!content.trim()) throw new Refused(422, say('A note needs a text'));
    if (content.length > LONGEST_NOTE)
      throw new Refused(422, say('This text is too long for a note'));
    // An edit that shrinks a note or keeps its size passes even in a full memory: going from 2048
    // tokens to 1 gives a growth of -2047.
    const growth = countTokens(content) - countTokens(former);
    const { current_token_count } = this.state(pickScope(scope));
    // Reaching the limit exactly is allowed: with 98,304 tokens in use, a note of 1696 still fits.
    if (growth > 0 && current_token_count + growth > TOKEN_LIMIT) {
      throw new Refused(409, {
        code: 'memory_full',
        message: say('This memory is full. Archive notes that are no longer needed.'),
      });
    }
  }
}

/** The page repeats a request when it got no answer. */
function isRepeated(note: StoredNote, requestId: string): boolean {
  // A request without an id never counts as a repeat, or it would match a note that was stored
  // without one.
  return Boolean(requestId) && note.request_id === requestId;
}

/**
 * A full memory is refused with status 409 too, so the code tells the two cases apart.
 */
function changedMeanwhile(message: string): Refused {
  return new Refused(409, { code: 'changed_meanwhile', message });
}

/** Starred notes rank highest, then those that the user has confirmed. */
export function weightOf({ pinned_by_user, confirmed_by_user }: MemoryEntry): number {
  // Gives 0 to 3. Only notes of weight 0 can be archived by `consolidate`.
  return (pinned_by_user ? 2 : 0) + (confirmed_by_user ? 1 : 0);
}

/** Returns the same text for notes that say the same. */
export function plainText(content: string): string {
  return content.trim().replace(/\s+/g, ' ').toLowerCase();
}

/** Estimates the number of tokens. */
export function countTokens(text: string): number {
  // Counts one token per four UTF-8 bytes, rounded up for each text: "Tea" is 1 token, and five
  // ASCII letters are 2.
  return Math.ceil(Buffer.byteLength(text) / 4);
}

function isOf(one: MemoryScope, { scope_type, scope_id }: MemoryScope): boolean {
  return one.scope_type === scope_type && one.scope_id === scope_id;
}

/**
 * Settings are stored under this key, so another format would no longer find those already saved.
 */
function keyOf({ scope_type, scope_id }: MemoryScope): string {
  return `${scope_type}:${scope_id}`;
}

function pickScope({ scope_type, scope_id }: MemoryScope): MemoryScope {
  return { scope_type, scope_id };
}

function toEntry({ scope_type: _, scope_id: _id, request_id: _request, ...entry }: StoredNote) {
  return entry as MemoryEntry;
}
