import { createHash } from 'node:crypto';
import { canonicalJson } from '#api/canonical-json.ts';
import { isBundleReference, stripBundleScheme } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { findDamage } from '#api/workspace-configuration-schema.ts';
import { Refused } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import { filesNamedIn } from './server-definitions.ts';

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

/** Refuses a profile that couldn't be read. Returns it as it is, because its digest has to match. */
export function checkConfiguration(given: unknown): WorkspaceConfiguration {
  const [damaged] = findDamage(given);
  if (damaged) {
    throw new Refused(422, `This is no Space profile: ${['document', ...damaged].join('.')}`);
  }
  return given as WorkspaceConfiguration;
}

/** Returns the paths of the files that a profile names, as they are written there. */
export function assetReferences({ spec }: WorkspaceConfiguration): string[] {
  const named = [
    ...Object.values(spec.instructions),
    ...spec.context.flatMap(({ kind, path }) => (kind === 'bundle_asset' && path ? [path] : [])),
    ...spec.skills.map(({ ref }) => ref),
    ...spec.mcpServers.map(({ definition }) => definition),
  ];
  return [...new Set(named.filter(isBundleReference))];
}

/** Also returns the files that the definitions of MCP servers name, as far as these can be read. */
export async function allAssetReferences(
  manifest: WorkspaceConfiguration,
  readAsset: (reference: string) => Promise<Uint8Array | null>,
): Promise<string[]> {
  const definitions = manifest.spec.mcpServers
    .map(({ definition }) => definition)
    .filter(isBundleReference);
  const contents = await Promise.all(definitions.map(readAsset));
  const named = contents.flatMap((content) => (content ? filesNamedIn(content) : []));
  return [...new Set([...assetReferences(manifest), ...named])];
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
  if (isAssetPath(path)) return path;
  throw new Refused(422, say('Not every computer allows this name for a file: {path}', { path }));
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: no file name can have them.
const FORBIDDEN_NAME = /^(\.{0,2}|.*[\\:*?"<>|\u0000-\u001f].*)$/s;
/** Windows has devices with these names, whatever follows after a dot. */
const DEVICE = /^(con|prn|aux|nul|(com|lpt)[\d¹²³])(\.|$)/i;

export function isAssetPath(path: string): boolean {
  return path.split('/').every((part) => !FORBIDDEN_NAME.test(part) && !DEVICE.test(part));
}
