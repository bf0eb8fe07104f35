/*
 * Builds the store actions for a project's model and thinking effort, and for the composer's own
 * effort. A project setter finds the project, ignores a choice equal to the current one and leaves
 * the rest to saveSetting. The composer's effort belongs to no project and goes straight into the
 * store.
 */
import { isSameChoice, type ModelSelection } from '../models/model-selection.ts';
import { normalizeThinkingEffort } from '../models/thinking-effort.ts';
import { findProject, type ProjectStoreApi, type SettingActions } from './project-state.ts';
import { saveSetting } from './save-setting.ts';

export function settingActions(store: ProjectStoreApi): SettingActions {
  const { getState: get, setState: set } = store;

  return {
    setProjectModel(projectId, selection) {
      const project = findProject(store, projectId, ' for setting model');
      if (!project || isSameModel(project.metadata.modelSelection, selection)) return;
      saveSetting(store, projectId, 'modelSelection', selection);
    },
    getProjectModel: (projectId) =>
      get().getProjectById(projectId)?.metadata.modelSelection ?? null,

    setProjectThinkingEffort(projectId, effort) {
      const project = findProject(store, projectId, ' for setting thinking effort');
      // Normalized before comparing, so 'ultra' over a stored 'max' saves nothing. Clearing gives
      // undefined, which matches a project without an override, and is saved as null.
      const chosen = effort ? normalizeThinkingEffort(effort) : undefined;
      if (!project || get().getProjectThinkingEffortOverride(projectId) === chosen) return;
      saveSetting(store, projectId, 'thinkingEffort', chosen ?? null);
    },
    getProjectThinkingEffortOverride(projectId) {
      const effort = get().getProjectById(projectId)?.metadata.thinkingEffort;
      return effort ? normalizeThinkingEffort(effort) : undefined;
    },
    setComposerThinkingEffort(effort) {
      const composerThinkingEffort = effort ? normalizeThinkingEffort(effort) : undefined;
      if (get().composerThinkingEffort !== composerThinkingEffort) set({ composerThinkingEffort });
    },
  };
}

/**
 * With no model stored yet nothing is the same, so a first choice is always saved.
 */
function isSameModel(one: ModelSelection | undefined, other: ModelSelection): boolean {
  return (
    one !== undefined &&
    isSameChoice(one, other) &&
    one.model_platform === other.model_platform &&
    one.model_type === other.model_type
  );
}
