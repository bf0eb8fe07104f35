/*
 * Stores the list of files that a run produced, and later adds the uploaded copy's reference to
 * the matching file.
 */
import { readAssetRef, readManifest } from '../files/artifacts.ts';
import { updateTaskOf } from '../stream/run-stream.ts';
import type { StepHandlers } from './step-handler.ts';

export const artifactSteps: StepHandlers<'artifact_manifest' | 'artifact_uploaded'> = {
  artifact_manifest(run, data) {
    const { files, scanStatus, truncated } = readManifest(data);
    // Once finalized is set, the end step takes its files from this list and doesn't ask for the
    // artifact changes.
    updateTaskOf(run, {
      artifactManifestFiles: files,
      artifactManifestScanStatus: scanStatus,
      artifactManifestTruncated: truncated,
      artifactManifestFinalized: true,
    });
  },

  artifact_uploaded(run, { artifact_id, asset_ref }) {
    const assetRef = readAssetRef(asset_ref);
    if (!artifact_id || !assetRef) return;
    // Without a manifest the list stays undefined, and an unknown artifact_id changes no file.
    updateTaskOf(run, ({ artifactManifestFiles: files }) => ({
      artifactManifestFiles: files?.map((file) =>
        file.artifactId === artifact_id ? { ...file, assetRef } : file,
      ),
    }));
  },
};
