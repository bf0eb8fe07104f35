import { asRecord, type JsonRecord } from '#page/foundation/json-value.ts';
import { normalizeArtifactList, readAssetRef } from '../chat/files/changed-files.ts';
import type { TaskFileEntry } from '../chat/task/task-types.ts';

type Files = readonly TaskFileEntry[];

/** Reads a run's files from its manifest and keeps the details of earlier uploads. */
export function readManifest(payload: JsonRecord, known: Files, runId: string): Files {
  const listed = Array.isArray(payload.artifacts) ? payload.artifacts : [];
  // The run may be another device's, whose paths mean nothing here.
  const files = normalizeArtifactList(listed.map((item) => ({ ...asRecord(item), path: '' })));
  return files.flatMap((file) => {
    if (!file.relativePath) return [];
    const artifactId = file.artifactId ?? `${runId}:${file.relativePath}`;
    const upload = known.find((one) => one.artifactId === artifactId)?.assetRef;
    return withUpload({ ...file, artifactId }, upload ?? file.assetRef);
  });
}

/** Adds the details of an upload to a run's files. */
export function readUpload({ asset_ref, artifact_id }: JsonRecord, known: Files): Files {
  const upload = readAssetRef(asset_ref);
  if (!upload) return known;
  return known.map((file) => (file.artifactId === artifact_id ? withUpload(file, upload) : file));
}

function withUpload(file: TaskFileEntry, assetRef: TaskFileEntry['assetRef']): TaskFileEntry {
  return { ...file, assetRef, isRemote: !file.localPathAvailable && assetRef !== undefined };
}
