import { isRecord } from '#api/json.ts';
import { readAssetRef } from '../chat/files/changed-files.ts';
import { type JsonRecord, stringOf } from '../json-value.ts';
import type { ProjectedArtifact } from './run-view.ts';

type Artifacts = readonly ProjectedArtifact[];

/** Reads a run's files from its manifest and keeps the details of earlier uploads. */
export function readManifest(payload: JsonRecord, known: Artifacts, runId: string): Artifacts {
  const listed = Array.isArray(payload.artifacts) ? payload.artifacts.filter(isRecord) : [];
  return listed.flatMap((item) => {
    const relativePath = stringOf(item.relativePath) ?? '';
    const name = stringOf(item.filename) || relativePath.split('/').findLast(Boolean);
    if (!relativePath || !name) return [];
    const artifactId = stringOf(item.artifact_id) || `${runId}:${relativePath}`;
    const assetRef = known.find((one) => one.artifactId === artifactId)?.assetRef;
    return {
      artifactId,
      runId,
      name,
      relativePath,
      changeType: item.changeType === 'generated' ? 'generated' : 'changed',
      size: numberOf(item.size) ?? null,
      modifiedAt: numberOf(item.modifiedAt) ?? null,
      uploadPolicy: stringOf(item.uploadPolicy) ?? null,
      localPathAvailable: item.localPathAvailable === true,
      ...(assetRef && { assetRef }),
    };
  });
}

/** Adds the details of an upload to a run's files. */
export function readUpload(payload: JsonRecord, known: Artifacts): Artifacts {
  const assetRef = readAssetRef(payload.asset_ref);
  if (!assetRef) return known;
  return known.map((artifact) =>
    artifact.artifactId === payload.artifact_id ? { ...artifact, assetRef } : artifact,
  );
}

function numberOf(value: unknown): number | undefined {
  return Number.isFinite(value) ? (value as number) : undefined;
}
