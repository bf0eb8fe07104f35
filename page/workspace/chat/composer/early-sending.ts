import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { followModels, hasModel } from '#page/run-engine/control/index.ts';
import { activeTaskOf, getProjectStore } from '#page/run-engine/projects/index.ts';
import { type ComposerDraft, getDraft, onDraftsChange } from '../../drafts/session-drafts.ts';
import { sendDraft } from './send-draft.ts';

/** By session, the message that is sent once the session has loaded. */
const early = createStore<Record<string, ComposerDraft | undefined>>()(() => ({}));

export function useIsSentSoon(projectId: string): boolean {
  return useStore(early, (all) => all[projectId] !== undefined);
}

/**
 * Sends what is written in the session as soon as the session has loaded, wherever the user is by then. Whoever goes on
 * writing sends it again themselves.
 */
export function sendSoon(projectId: string): void {
  const draft = getDraft(projectId);
  if (early.getState()[projectId] === draft) return;
  const hasLeft = noticeLeaving();

  function look(): void {
    const isWanted =
      early.getState()[projectId] === draft && getDraft(projectId) === draft && !hasLeft();
    const state = isWanted ? stateOf(projectId) : 'unwanted';
    if (state === 'loading') return;
    for (const stop of stops) stop();
    if (early.getState()[projectId] === draft) early.setState({ [projectId]: undefined });
    // It answers no question that the user hasn't seen.
    if (state === 'ready') void sendDraft(projectId);
  }

  early.setState({ [projectId]: draft });
  const stops = [followModels(look), onDraftsChange(look), early.subscribe(look)];
  look();
}

/** For a user who turns out to have no model, and learns it when the message is sent. */
export function sendAnyway(projectId: string): void {
  early.setState({ [projectId]: undefined });
  void sendDraft(projectId);
}

function stateOf(projectId: string): 'loading' | 'ready' | 'unavailable' {
  const { getActiveChatStore, historyLoadingProjectIds, historyLoadIncompleteProjectIds } =
    getProjectStore();
  const task = activeTaskOf(getActiveChatStore(projectId));
  if (!task || !hasModel(projectId)) return 'loading';
  if (task.messages.length > 0) return 'ready';
  if (historyLoadingProjectIds[projectId]) return 'loading';
  // It only looks like a new session.
  return historyLoadIncompleteProjectIds[projectId] ? 'unavailable' : 'ready';
}
