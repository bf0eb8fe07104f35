/*
 * Marks a session as completed or active again. Both ways go through saveEnding, which shows the
 * new state first, saves it through the shared endings choices, and then either confirms it or
 * goes back.
 */
import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { openSessionChoices } from '../projects/session-choices.ts';
import { stopSession } from './stop-task.ts';

/** Stops what runs in the session and marks it as complete; another message takes it up again. */
export async function endSession(projectId: string): Promise<void> {
  // If stopping fails, the session isn't marked as complete.
  await stopSession(projectId);
  await saveEnding(projectId, { status: 'completed', achievedAt: Date.now() });
}

/** Another message takes an ended session up again. */
export function reopenSession(projectId: string): void {
  if (!isSessionEnded(projectId)) return;
  // The caller doesn't wait for the save, so a failure is reported here.
  saveEnding(projectId, ACTIVE).catch((error) => {
    console.error('[handleSend] Failed to resume achieved Project:', error);
    getNotices().error(translate('chat.resumed-session-save-failed'));
  });
}

export function isSessionEnded(projectId: string): boolean {
  return getSpaceStore().getProjectMeta(projectId)?.metadata?.status === 'completed';
}

type Ending = { status: 'completed' | 'active'; achievedAt: number | null };

const ACTIVE: Ending = { status: 'active', achievedAt: null };

const endings = openSessionChoices<Ending>('ending', {
  valueOf: endingOf,
  metadataOf: (ending) => ending,
});

/**
 * Any status but 'completed', or no metadata at all, reads as ACTIVE, whose achievedAt is null.
 */
function endingOf({ status, achievedAt }: Record<string, unknown> = {}): Ending {
  return status === 'completed' ? { status, achievedAt: Number(achievedAt) } : ACTIVE;
}

/** At once on this page, then on the cloud. */
async function saveEnding(projectId: string, ending: Ending): Promise<void> {
  const session = getSpaceStore().getProjectMeta(projectId);
  if (!session) throw new Error('Project Space not found');
  // Taken before the new state is shown, since it is what a failed save may have to return to.
  const before = endingOf(session.metadata);
  const show = (metadata: Ending) => getProjectStore().updateProject(projectId, { metadata });
  show(ending);
  try {
    const { result, isLast } = await endings.choose(projectId, ending, before);
    // A newer choice has replaced this one, so neither the store nor the other listeners may be
    // given the older state.
    if (!isLast) return;
    const { status } = result ?? {};
    if (status) getSpaceStore().updateProjectMeta(projectId, { metadata: ending, status });
    shareChange({ kind: 'session-set', projectId, metadata: ending });
  } catch (error) {
    // An earlier choice may have been saved in the meantime, so that one is preferred to the state
    // from before this call.
    show(endings.findSaved(projectId) ?? before);
    throw error;
  }
}
