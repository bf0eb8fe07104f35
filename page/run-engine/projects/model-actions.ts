/*
 * Keeps the model chosen for a session in the project store and in the cloud's record. A choice
 * changes the open project first and goes to the cloud last, without anyone waiting for it.
 * Reading prefers the open project and falls back to the listed one.
 */
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import {
  changeProject,
  findProject,
  type ModelActions,
  type ProjectStoreApi,
  syncProjectMeta,
} from './project-state.ts';
import type { ModelSelection, ProjectMetadata } from './project-types.ts';

export function modelActions(store: ProjectStoreApi): ModelActions {
  return {
    setProjectModel(projectId, selection) {
      const project = findProject(store, projectId, ' for setting model');
      // Choosing the same model again ends here, so it sends no request.
      if (!project || isSameModel(project.metadata.modelSelection, selection)) return;
      const metadata = { ...project.metadata, modelSelection: selection };
      syncProjectMeta(changeProject(store, project, { metadata }));
      // Without a Space on the project or in the list, the request can't be addressed, and the
      // choice isn't sent.
      const spaceId = project.spaceId ?? metaOf(projectId)?.spaceId;
      if (!spaceId) return;
      // A failure is only logged; the choice made above isn't rolled back.
      saveProjectMetadata(spaceId, projectId, { modelSelection: selection }).catch((error) =>
        console.warn(`Failed to persist model selection for project ${projectId}:`, error),
      );
    },
    getProjectModel(projectId) {
      if (!projectId) return null;
      const here = store.getState().projects[projectId]?.metadata;
      const listed = metaOf(projectId)?.metadata as ProjectMetadata | undefined;
      // Null means that neither place holds a selection.
      return here?.modelSelection ?? listed?.modelSelection ?? null;
    },
  };
}

export function metaOf(projectId: string) {
  return spaceStore.getState().getProjectMeta(projectId);
}

/** Merges the keys into the cloud's record; null clears one. */
export function saveProjectMetadata(
  spaceId: string,
  projectId: string,
  metadata: Pick<ProjectMetadata, 'modelSelection' | 'thinkingEffort'>,
) {
  return proxyUpdateSpaceProject(spaceId, projectId, { metadata });
}

function isSameModel(one: ModelSelection | undefined, other: ModelSelection): boolean {
  // Fields missing on both sides count as equal. A new field must be compared here too, or
  // setProjectModel ignores a change to it alone.
  return (
    one !== undefined &&
    one.modelType === other.modelType &&
    one.cloud_model_type === other.cloud_model_type &&
    one.codex_model_type === other.codex_model_type &&
    one.provider_id === other.provider_id &&
    one.model_platform === other.model_platform &&
    one.model_type === other.model_type
  );
}
