import { useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { SessionMode } from '#api/backend.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { isWritten, joinWritten } from './session-drafts.ts';

/** What the user is about to start a session with. */
interface StartDraft {
  text: string;
  files: ChatAttachment[];
  /** Kept without a Space, because it holds for all of them. */
  mode?: SessionMode;
  /** It is being sent and must not be sent twice. */
  isStarting: boolean;
  /** What was typed while it was being sent. */
  typedMeanwhile: string;
  /** The session that is to begin with it, as soon as there was a try to send it. */
  projectId?: string;
}

const EMPTY: StartDraft = { text: '', files: [], isStarting: false, typedMeanwhile: '' };

/**
 * Keyed by user and Space, so that no task is sent from a Space for which it wasn't written. Kept outside
 * the component, so that switching screens loses nothing.
 */
const drafts = createStore<Record<string, StartDraft>>()(() => ({}));

/** Where the user writes in a Space, or in none as long as these are loading. */
export function startPlace(spaceId = getSpaceStore().activeSpaceId): string {
  return placeOf(getAuthStore().user_id, spaceId);
}

function placeOf(userId: number | null, spaceId?: string | null): string {
  return spaceId ? `${userId} ${spaceId}` : String(userId);
}

/** Returns the place for what holds in all Spaces of the same user. */
function withoutSpace(place: string): string {
  return place.replace(/ .*/, '');
}

export function getStartDraft(place = startPlace()): StartDraft {
  return drafts.getState()[place] ?? EMPTY;
}

export function useStartDraft(): StartDraft & { place: string; composerId: string } {
  const userId = useAuthStore((state) => state.user_id);
  const place = placeOf(
    userId,
    useSpaceStore((state) => state.activeSpaceId),
  );
  const early = useStore(drafts, (all) => all[placeOf(userId)] ?? EMPTY);
  const own = useStore(drafts, (all) => all[place] ?? EMPTY);
  const isEarly = isWritten(early);
  // What was written before the Spaces had loaded belongs to the first that is shown.
  useLayoutEffect(() => {
    if (place === placeOf(userId) || !isEarly || early.isStarting) return;
    changeStartDraft(joinWritten(early, getStartDraft(place)), place);
    changeStartDraft({ text: '', files: [] }, placeOf(userId));
  }, [place, userId, early, isEarly]);
  return { ...(isEarly ? early : own), place, composerId: useComposerId(place) };
}

/**
 * Differs for each Space that the user goes to, but stays the same when the first one has loaded: a new
 * composer would lose what is being pasted or composed at that moment.
 */
function useComposerId(place: string): string {
  const [last, setLast] = useState({ place, id: place });
  if (last.place !== place) {
    const hasLoaded = last.place === withoutSpace(place);
    setLast({ place, id: hasLoaded ? last.id : place });
  }
  return last.id;
}

export function changeStartDraft(change: Partial<StartDraft>, place = startPlace()): void {
  drafts.setState({ [place]: { ...getStartDraft(place), ...change } });
}

/**
 * Empties the composer for the next message, except for files that were added after `sent`. The mode was for this
 * session only.
 */
export function clearSentStartDraft(sent: StartDraft, place: string): void {
  changeStartDraft({ mode: undefined }, withoutSpace(place));
  const files = getStartDraft(place).files.filter((file) => !sent.files.includes(file));
  changeStartDraft({ ...EMPTY, files, projectId: undefined }, place);
}

/** Makes the composer usable again, with what was typed meanwhile behind a message that wasn't sent. */
export function endStarting(place: string): void {
  const draft = getStartDraft(place);
  const written = joinWritten(draft, { text: draft.typedMeanwhile, files: [] });
  changeStartDraft({ ...written, isStarting: false, typedMeanwhile: '' }, place);
}

/** A session that was deleted must not be begun again. */
export function forgetStartedSession(deletedId: string): void {
  for (const [place, { projectId }] of Object.entries(drafts.getState())) {
    if (projectId === deletedId) changeStartDraft({ projectId: undefined }, place);
  }
}

/** Everything that would be lost with the page. */
export function allStartDrafts(): Record<string, StartDraft> {
  return drafts.getState();
}

/** What the user has written in all Spaces, by place. */
export function startDraftsOf(userId: number | null): [string, StartDraft][] {
  return Object.entries(drafts.getState()).filter(
    ([place]) => withoutSpace(place) === placeOf(userId),
  );
}

export const onStartDraftsChange = (listener: () => void) => drafts.subscribe(listener);

// A message that wasn't sent before its user left can be sent when they return.
registerUserCache((userId) => {
  for (const [place] of startDraftsOf(userId)) endStarting(place);
});

/** Who will work on the next task. An empty session that has been opened keeps its own choice. */
export function useStartMode(projectId: string | null): [SessionMode, (mode: SessionMode) => void] {
  const userId = useAuthStore((state) => state.user_id);
  const mode = useStore(drafts, (all) => all[placeOf(userId)]?.mode ?? 'single-agent');
  const recorded = useProjectStore((state) => state.getProjectById(projectId)?.mode);
  return [
    recorded ?? mode,
    (chosen) => {
      changeStartDraft({ mode: chosen }, placeOf(userId));
      if (projectId) getSpaceStore().updateProjectMeta(projectId, { mode: chosen });
    },
  ];
}
