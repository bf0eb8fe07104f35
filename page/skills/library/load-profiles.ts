/*
 * Loads the skill profiles of Spaces, a few at a time and within one shared time limit. Each
 * usable profile is reported as soon as it arrives, so a slow Space doesn't hold back the others,
 * and the failed Spaces are returned at the end.
 */
import { inParallel } from '#api/in-parallel.ts';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import type { SpaceProfile } from './library-entries.ts';

const SKILLS_LIBRARY_LOAD_TIMEOUT_MS = 15_000;
const MAX_CONCURRENT = 3;

interface Loading {
  load(space: Space, signal: AbortSignal): Promise<WorkspaceConfigurationDraft>;
  onLoaded(profile: SpaceProfile): void;
  /** Stops loading and all further reports. */
  signal: AbortSignal;
}

/** Loads the profiles of all Spaces, and returns those whose profile didn't come in time. */
export async function loadSpaceProfiles(
  spaces: readonly Space[],
  { load, onLoaded, signal }: Loading,
): Promise<Space[]> {
  const failed: Space[] = [];
  // Ends the requests for either reason, the time limit or the caller's signal. The two stay apart
  // because only the caller's signal also silences reports.
  const ending = new AbortController();
  const end = () => ending.abort();
  const timer = setTimeout(end, SKILLS_LIBRARY_LOAD_TIMEOUT_MS);
  signal.addEventListener('abort', end);

  await inParallel(spaces, MAX_CONCURRENT, async (space) => {
    try {
      // Spaces still waiting their turn when time is up fail here without a request.
      ending.signal.throwIfAborted();
      const draft = await load(space, ending.signal);
      // The entries are built from these fields without further checks, so one damaged skill
      // rejects the whole profile.
      const isWhole = draft.document.spec.skills.every(
        ({ ref, assignTo }) => typeof ref === 'string' && Array.isArray(assignTo),
      );
      if (!isWhole) throw new Error('A skill of the profile is damaged');
      if (!signal.aborted) onLoaded({ space, draft });
    } catch {
      // Failures are collected in the order they happen, which need not be that of `spaces`.
      failed.push(space);
    }
  });
  clearTimeout(timer);
  signal.removeEventListener('abort', end);
  return failed;
}
