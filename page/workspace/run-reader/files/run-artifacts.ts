import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import { toSafeHttpUrl } from '#page/foundation/tabs/browser-address.ts';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import type { ArtifactNode } from '#page/run-engine/events/index.ts';
import { normalizeRelativePath, resolveLocalFilePath, runFileKey } from './file-paths.ts';

/** The files listed in a run's journal, or else those that appear in its timeline. */
export function runArtifactFiles(
  nodes: readonly ArtifactNode[],
  listed: readonly TaskFileEntry[] = [],
): TaskFileEntry[] {
  const files =
    listed.length > 0
      ? listed
      : nodes.filter(({ operation }) => operation !== 'deleted').map(artifactNodeToFile);
  return [...new Map(files.map((file) => [runFileKey(file), file])).values()];
}

const CHANGES: Partial<Record<ArtifactNode['operation'], TaskFileEntry['artifactChange']>> = {
  created: 'generated',
  updated: 'changed',
};

function artifactNodeToFile(node: ArtifactNode): TaskFileEntry {
  const { path } = node;
  const relativePath =
    normalizeRelativePath(node.relativePath) ?? normalizeRelativePath(path) ?? undefined;
  const name = node.name || lastPathSegment(relativePath ?? path) || path;
  return {
    name,
    type: extensionOf(name),
    path: '',
    relativePath,
    artifactId: node.artifactId,
    artifactChange: CHANGES[node.operation],
  };
}

/** The file as somebody sees it who has only what was uploaded. */
export function toForeignFile(file: TaskFileEntry): TaskFileEntry {
  if (file.isRemote) return file;
  const isRemote = file.assetRef !== undefined;
  return { ...file, path: '', localPathAvailable: false, isRemote };
}

/** Returns the file with a path that can be opened, or undefined if there is none. */
export function resolveOpenableArtifact(
  file: TaskFileEntry,
  rootFolder: string | null | undefined,
): TaskFileEntry | undefined {
  const local = resolveLocalFilePath(rootFolder, file.relativePath);
  if (local) return { ...file, path: local, localPathAvailable: true, isRemote: false };
  const path = file.path.trim();
  const isReachable = file.isRemote
    ? file.assetRef !== undefined || toSafeHttpUrl(path) !== null
    : path !== '';
  return isReachable ? file : undefined;
}
