import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { SessionMode } from '#api/backend.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';

/** What the user is about to start a session with. */
interface StartDraft {
  text: string;
  files: ChatAttachment[];
  mode: SessionMode;
  /** It is being sent and must not be sent twice. */
  isStarting: boolean;
  /** The session that is to begin with it. */
  projectId?: string;
}

const EMPTY: StartDraft = { text: '', files: [], mode: 'single-agent', isStarting: false };

/** Keyed by user. Kept outside the component, so that switching screens loses nothing. */
const drafts = createStore<Record<string, StartDraft>>()(() => ({}));

export function getStartDraft(): StartDraft {
  return drafts.getState()[String(getAuthStore().user_id)] ?? EMPTY;
}

export function useStartDraft(): StartDraft {
  const userId = useAuthStore((state) => state.user_id);
  return useStore(drafts, (all) => all[String(userId)] ?? EMPTY);
}

export function changeStartDraft(change: Partial<StartDraft>): void {
  drafts.setState({ [String(getAuthStore().user_id)]: { ...getStartDraft(), ...change } });
}

/** An upload may end after the user who began it has left. */
export function changeStartFiles(
  userId: number | null,
  change: (files: ChatAttachment[]) => ChatAttachment[],
): void {
  const draft = drafts.getState()[String(userId)] ?? EMPTY;
  drafts.setState({ [String(userId)]: { ...draft, files: change(draft.files) } });
}

/** Empties the composer, except for files that were added after `sent`. */
export function clearSentStartDraft(sent: StartDraft): void {
  const files = getStartDraft().files.filter((file) => !sent.files.includes(file));
  changeStartDraft({ text: '', files, projectId: undefined });
}

/** Everything that would be lost with the page. */
export function allStartDrafts(): Record<string, StartDraft> {
  return drafts.getState();
}

export const onStartDraftsChange = (listener: () => void) => drafts.subscribe(listener);

export function restoreStartDrafts(kept: Record<string, StartDraft>): void {
  for (const [userId, draft] of Object.entries(kept)) {
    drafts.setState({ [userId]: { ...EMPTY, ...draft, isStarting: false } });
  }
}

// A message that wasn't sent before its user left can be sent when they return.
registerUserCache((userId) => {
  const draft = drafts.getState()[userId];
  if (draft) restoreStartDrafts({ [userId]: { ...draft, projectId: undefined } });
});

/** Who will work on the next task. An empty session that has been opened keeps its own choice. */
export function useStartMode(projectId: string | null): [SessionMode, (mode: SessionMode) => void] {
  const { mode } = useStartDraft();
  const recorded = useProjectStore((state) => state.getProjectById(projectId)?.mode);
  return [
    recorded ?? mode,
    (chosen) => {
      changeStartDraft({ mode: chosen });
      if (projectId) getSpaceStore().updateProjectMeta(projectId, { mode: chosen });
    },
  ];
}
