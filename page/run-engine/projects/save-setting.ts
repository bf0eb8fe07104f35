import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { stepTimestampMs } from '../events/run-event.ts';
import type { ProjectStoreApi } from './project-state.ts';
import type { ProjectMetadata } from './project-types.ts';

/** What the user chooses for a session. If the cloud can't save it, the choice goes back or stays here. */
const SETTINGS = {
  modelSelection: { name: 'model selection', goesBack: false },
  thinkingEffort: { name: 'thinking effort', goesBack: true },
};

type Setting = keyof typeof SETTINGS;

/** A choice that the cloud's records may not contain yet. */
interface RecentChoice {
  chosen?: unknown;
  /** What the cloud holds, as far as known. */
  saved?: unknown;
  /** The cloud's time of that. Zero until it has said so. */
  savedAt: number;
  /** Absent when all are settled. The next save waits for it, so that they arrive in order. */
  lastSave?: Promise<void>;
}

const recentChoices = new Map<string, RecentChoice>();

const keyOf = (projectId: string, setting: string) => `${setting} ${projectId}`;

/** Shows the choice at once, and saves it in the cloud. */
export function saveSetting<Name extends Setting>(
  store: ProjectStoreApi,
  projectId: string,
  setting: Name,
  chosen: ProjectMetadata[Name],
): void {
  const { getProjectById, updateProject } = store.getState();
  const show = (value: unknown) => updateProject(projectId, { metadata: { [setting]: value } });
  const shown = () => getProjectById(projectId)?.metadata[setting] ?? null;
  const before = shown();
  show(chosen);
  const spaceId = getProjectById(projectId)?.spaceId;
  if (!spaceId) return;

  const key = keyOf(projectId, setting);
  const choice: RecentChoice = recentChoices.get(key) ?? { savedAt: 0 };
  recentChoices.set(key, choice);
  if (!choice.lastSave) choice.saved = before;
  choice.chosen = chosen;

  // The user has signed out.
  const isForgotten = () => recentChoices.get(key) !== choice;
  const save = Promise.resolve(choice.lastSave).then(async () => {
    if (isForgotten()) return;
    const { name, goesBack } = SETTINGS[setting];
    const change = { metadata: { [setting]: chosen } };
    const record = await proxyUpdateSpaceProject(spaceId, projectId, change).catch((error) => {
      console.warn(`Failed to persist ${name} for project ${projectId}:`, error);
    });
    if (isForgotten()) return;
    if (record) {
      choice.saved = chosen;
      choice.savedAt = stepTimestampMs(record.updated_at) ?? choice.savedAt;
      shareChange({ kind: 'session-set', projectId, ...change, time: record.updated_at });
    }
    // The user has chosen again.
    if (choice.lastSave !== save) return;
    choice.lastSave = undefined;
    if (!record && goesBack) {
      choice.chosen = choice.saved;
      if (shown() === chosen) show(choice.saved);
    }
    if (!choice.savedAt) recentChoices.delete(key);
  });
  choice.lastSave = save;
}

/** A list that was requested before a choice must not undo it. Metadata without a time counts as older. */
export function withRecentChoices(
  projectId: string,
  given: ProjectMetadata,
  updatedAt?: string,
): ProjectMetadata {
  const metadata = { ...given };
  for (const setting of Object.keys(SETTINGS)) {
    const key = keyOf(projectId, setting);
    const choice = recentChoices.get(key);
    if (!choice) continue;
    const time = stepTimestampMs(updatedAt) ?? -1;
    const isOlder = time < choice.savedAt;
    if (!isOlder) {
      choice.saved = metadata[setting] ?? null;
      choice.savedAt = time;
    }
    if (isOlder || choice.lastSave) metadata[setting] = choice.chosen;
    else recentChoices.delete(key);
  }
  return metadata;
}

export function forgetRecentChoices(): void {
  recentChoices.clear();
}
