import { createHash } from 'node:crypto';
import { canonicalJson } from '#api/canonical-json.ts';
import { isRecord } from '#api/json.ts';
import { isBundleReference, stripBundleScheme } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { Refused } from '../http/routes.ts';

/** Limits for a bundle, which apply to its author as well as to those who install it. */
export const LARGEST_ASSET = 16 * 1024 * 1024;
export const LARGEST_BUNDLE = 128 * 1024 * 1024;
export const MOST_ASSETS = 512;

export function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** The same record always has the same digest, wherever it is computed. */
export function digestOfRecord(record: unknown): string {
  return sha256(canonicalJson(record));
}

/** Refuses a profile that the services couldn't read. */
export function checkConfiguration(given: unknown): WorkspaceConfiguration {
  const { metadata, spec } = isRecord(given) ? given : {};
  const isWhole =
    isRecord(metadata) &&
    typeof metadata.name === 'string' &&
    typeof metadata.id === 'string' &&
    Number.isInteger(metadata.revision) &&
    isRecord(spec) &&
    ['permissions', 'git', 'models', 'instructions'].every((part) => isRecord(spec[part])) &&
    ['context', 'agents', 'skills', 'connectors', 'mcpServers'].every((part) =>
      areRecords(spec[part]),
    ) &&
    (spec.environment === undefined ||
      (isRecord(spec.environment) && areRecords(spec.environment.variables)));
  if (!isWhole) throw new Refused(422, 'This is no Space profile');
  return given as unknown as WorkspaceConfiguration;
}

function areRecords(given: unknown): boolean {
  return Array.isArray(given) && given.every(isRecord);
}

/** Returns the paths of the files that a profile uses, as they are written there. */
export function assetReferences({ spec }: WorkspaceConfiguration): string[] {
  const named = [
    ...Object.values(spec.instructions),
    ...spec.context.flatMap(({ kind, path }) => (kind === 'bundle_asset' && path ? [path] : [])),
    ...spec.skills.map(({ ref }) => ref),
    ...spec.mcpServers.map(({ definition }) => definition),
  ];
  return [...new Set(named.filter(isBundleReference))];
}

/** Whether a profile uses the file. All files in a skill's folder belong to it. */
export function isNamedAsset(path: string, references: readonly string[]): boolean {
  return references.map(stripBundleScheme).some((reference) => {
    const folder = /^(.+\/)SKILL\.md$/i.exec(reference)?.[1];
    return path === reference || (folder !== undefined && path.startsWith(folder));
  });
}

/** Refuses a path that leads out of its folder, or that some systems don't allow. */
export function checkAssetPath(reference: string): string {
  const path = stripBundleScheme(reference);
  const isPlain = path
    .split('/')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name can have them.
    .every((part) => part !== '' && !/^\.{1,2}$|[\\:*?"<>|\u0000-\u001f]/.test(part));
  if (isPlain) return path;
  throw new Refused(422, `"${path}" can't be the path of a file in a bundle`);
}
