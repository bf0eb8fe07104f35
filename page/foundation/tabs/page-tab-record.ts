import { createJSONStorage, type PersistStorage, type StorageValue } from 'zustand/middleware';
import { shallow } from 'zustand/shallow';
import { isRecord } from '#api/json.ts';
import { storageOfRecords } from '../kept-text.ts';
import { type SessionPreviewState, sanitizePreviewStates } from './session-preview.ts';

const TIMELINE_DETAIL_LEVELS = ['narrative', 'trajectory'] as const;
export type TimelineDetailLevel = (typeof TIMELINE_DETAIL_LEVELS)[number];
export const DEFAULT_TIMELINE_DETAIL_LEVEL: TimelineDetailLevel = 'narrative';

/** Also accepts the names that earlier versions used. */
export function normalizeTimelineDetailLevel(level: unknown): TimelineDetailLevel {
  return level === 'trajectory' || level === 'detailed'
    ? 'trajectory'
    : DEFAULT_TIMELINE_DETAIL_LEVEL;
}

/** Review comments on their way to the agents, until a message has carried them there. */
export interface ReviewHandoff {
  handoffId: string;
  requestId: number;
  projectId: string;
  reviewTabId: string;
  commentIds: string[];
  content: string;
}

/** What survives a restart. Users have such records on their machines, so the names must not change. */
export interface PageTabRecord {
  workspaceSidebarHidden: boolean;
  chatTimelineDetailLevel: TimelineDetailLevel;
  workspaceReviewHandoffs: ReviewHandoff[];
  sessionPreviewByProject: Record<string, SessionPreviewState>;
}

export const PAGE_TAB_RECORD_VERSION = 5;

export function migratePageTabRecord(saved: unknown, version: number): unknown {
  if (!isRecord(saved)) return saved;
  const record: Record<string, unknown> = { ...saved };
  if (version < 1) delete record.sessionSidePanelMode;
  if (version < 2) delete record.projectSidebarFolded;
  if (version < 3) {
    record.chatTimelineDetailLevel = normalizeTimelineDetailLevel(record.chatTimelineDetailLevel);
  }
  if (version < 4) record.workspaceReviewHandoffs = [];
  const { sessionPreviewByProject: previews } = record;
  if (version < 5 && isRecord(previews)) {
    record.sessionPreviewByProject = sanitizePreviewStates(previews as Record<string, never>);
  }
  return record;
}

/**
 * Writes only when something that is saved has changed: other parts of the store change with every frame,
 * such as the browser's position while the window is resized. What other tabs have written stays.
 */
export function createPageTabStorage(): PersistStorage<PageTabRecord> | undefined {
  const storage = createJSONStorage<PageTabRecord>(storageOfRecords);
  if (!storage) return undefined;
  const read = (name: string) => storage.getItem(name) as StorageValue<PageTabRecord> | null;
  /** What this tab last read or wrote. */
  let known: PageTabRecord | undefined;
  return {
    ...storage,
    getItem(name) {
      const saved = read(name);
      known = saved?.state;
      return saved;
    },
    setItem(name, { state, version }) {
      if (known && shallow(known, state)) return;
      const saved = read(name);
      const others = saved?.version === version ? saved?.state : undefined;
      const merged = known && others ? withOwnChanges(others, known, state) : state;
      known = state;
      const sessionPreviewByProject = sanitizePreviewStates(merged.sessionPreviewByProject);
      return storage.setItem(name, { state: { ...merged, sessionPreviewByProject }, version });
    },
  };
}

/** Applies what this tab has changed since it knew the record. */
function withOwnChanges(
  saved: PageTabRecord,
  known: PageTabRecord,
  own: PageTabRecord,
): PageTabRecord {
  const byId = ({ workspaceReviewHandoffs: handoffs }: PageTabRecord) =>
    Object.fromEntries((handoffs ?? []).map((handoff) => [handoff.handoffId, handoff]));
  return {
    ...changeEntries(saved, known, own),
    sessionPreviewByProject: changeEntries(
      saved.sessionPreviewByProject,
      known.sessionPreviewByProject,
      own.sessionPreviewByProject,
    ),
    workspaceReviewHandoffs: Object.values(changeEntries(byId(saved), byId(known), byId(own))),
  };
}

function changeEntries<Entries extends object>(
  saved: Entries | undefined,
  known: Entries | undefined,
  own: Entries,
): Entries {
  const isOwn = (name: string) => own[name as keyof Entries] !== known?.[name as keyof Entries];
  const others = Object.entries(saved ?? {}).filter(([name]) => !isOwn(name));
  const changed = Object.entries(own).filter(([name]) => isOwn(name));
  return Object.fromEntries([...others, ...changed]) as Entries;
}
