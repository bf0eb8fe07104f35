import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { stepTimestampMs } from '../events/run-event.ts';
import type { ProjectStoreApi } from './project-state.ts';
import type { ProjectMetadata } from './project-types.ts';
import { openSessionChoices } from './session-choices.ts';

/**
 * What the user chooses for a session. If the cloud can't save it, the choice goes back, or stays here until the
 * cloud can.
 */
const SETTINGS = {
  modelSelection: describe('modelSelection', { name: 'model selection', goesBack: false }),
  thinkingEffort: describe('thinkingEffort', { name: 'thinking effort', goesBack: true }),
};

type Setting = keyof typeof SETTINGS;

/** A choice that older lists of the cloud don't contain. */
interface RecentChoice {
  chosen?: unknown;
  /** What the cloud holds, as far as known. */
  saved?: unknown;
  /** The cloud's time of that. Zero until it has said so. */
  savedAt: number;
  isSaving: boolean;
}

const recentChoices = new Map<string, RecentChoice>();

const keyOf = (projectId: string, setting: string) => `${setting} ${projectId}`;

function describe(setting: string, { name, goesBack }: { name: string; goesBack: boolean }) {
  const choices = openSessionChoices<unknown>(setting, {
    isKept: !goesBack,
    valueOf: (metadata) => metadata[setting] ?? null,
    metadataOf: (value) => ({ [setting]: value }),
  });
  return { name, goesBack, choices };
}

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
  if (!getProjectById(projectId)?.spaceId) return;

  const key = keyOf(projectId, setting);
  const choice: RecentChoice = recentChoices.get(key) ?? { savedAt: 0, isSaving: false };
  recentChoices.set(key, choice);
  if (!choice.isSaving) choice.saved = before;
  choice.chosen = chosen;
  choice.isSaving = true;

  // The user has signed out.
  const isForgotten = () => recentChoices.get(key) !== choice;
  const { name, goesBack, choices } = SETTINGS[setting];
  const end = () => {
    choice.isSaving = false;
    if (!choice.savedAt) recentChoices.delete(key);
  };
  choices.choose(projectId, chosen, before).then(
    ({ result, isLast }) => {
      if (isForgotten()) return;
      if (result) {
        const time = result.updated_at;
        choice.saved = chosen;
        choice.savedAt = stepTimestampMs(time) ?? choice.savedAt;
        shareChange({ kind: 'session-set', projectId, metadata: { [setting]: chosen }, time });
      }
      if (isLast) end();
    },
    (error) => {
      console.warn(`Failed to persist ${name} for project ${projectId}:`, error);
      if (isForgotten()) return;
      if (goesBack) {
        choice.chosen = choice.saved;
        if (shown() === chosen) show(choice.saved);
        getNotices().error(translate('setting.save-failed'));
      }
      end();
    },
  );
}

/**
 * A list that was requested before a choice must not undo it, nor one of a cloud that doesn't know it yet. Metadata
 * without a time counts as older.
 */
export function withRecentChoices(
  projectId: string,
  given: ProjectMetadata,
  updatedAt?: string,
): ProjectMetadata {
  const metadata = { ...given };
  for (const [setting, { choices }] of Object.entries(SETTINGS)) {
    const unsaved = choices.find(projectId);
    const key = keyOf(projectId, setting);
    const choice = recentChoices.get(key);
    const time = stepTimestampMs(updatedAt) ?? -1;
    const isOlder = choice !== undefined && time < choice.savedAt;
    if (choice && !isOlder) {
      choice.saved = metadata[setting] ?? null;
      choice.savedAt = time;
      if (!choice.isSaving) recentChoices.delete(key);
    }
    if (unsaved !== undefined) metadata[setting] = unsaved;
    else if (choice && (isOlder || choice.isSaving)) metadata[setting] = choice.chosen;
  }
  return metadata;
}

export function forgetRecentChoices(): void {
  recentChoices.clear();
}
