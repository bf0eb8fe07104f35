import { createJSONStorage, type PersistStorage } from 'zustand/middleware';
import { shallow } from 'zustand/shallow';
import { isRecord } from '#api/json.ts';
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
  customAgentFolderPathByProjectId: Record<string, string>;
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
 * Writes only when something that is saved has changed. Other parts of the store change with every
 * frame, such as the browser's position while the window is resized.
 */
export function createPageTabStorage(): PersistStorage<PageTabRecord> | undefined {
  const storage = createJSONStorage<PageTabRecord>(() => localStorage);
  if (!storage) return undefined;
  let last: PageTabRecord | undefined;
  return {
    ...storage,
    setItem(name, { state, version }) {
      if (last && shallow(last, state)) return;
      last = state;
      const sessionPreviewByProject = sanitizePreviewStates(state.sessionPreviewByProject);
      return storage.setItem(name, { state: { ...state, sessionPreviewByProject }, version });
    },
  };
}
