/*
 * Puts together the review that a user confirms before publishing: the files to upload, the
 * requirements for others, the warnings, and digests that identify this state. It first collects
 * the document's references, then narrows the stored files to those, and then takes out the
 * withheld ones. Warnings come from three sources: references without a bundle, servers that
 * aren't pinned, and withheld files. They are joined only after the digest is computed.
 */
import { type BundleReview, isBundleReference } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { allAssetReferences, digestOfRecord, isNamedAsset } from '../../bundles/manifest.ts';
import { isSecretName } from '../../bundles/server-definitions.ts';
import { say } from '../../texts/index.ts';
import { type Destination, readDestination } from '../profiles/destinations.ts';
import type { ProfileAssets } from '../profiles/profile-assets.ts';
import { findWithheld } from './withheld-files.ts';

interface Reviewed {
  spaceId: string;
  /**
   * Goes into the review digest only; the returned review doesn't contain it.
   */
  version: number;
  document: WorkspaceConfiguration;
  /** How many values the user has provided for this Space. */
  localValues: number;
}

/** Lists what publishing a Space's profile would upload, and what would stay on this computer. */
export async function reviewProfile(
  { spaceId, version, document, localValues }: Reviewed,
  assets: ProfileAssets,
): Promise<BundleReview> {
  const { metadata, spec } = document;
  const readAsset = (reference: string) => assets.read(spaceId, reference);
  const references = await allAssetReferences(document, readAsset);
  // Stored files that the profile doesn't reference are dropped here, so they are neither offered
  // for upload nor searched for keys.
  const files = (await assets.list(spaceId)).filter(({ logical_path }) =>
    isNamedAsset(logical_path, references),
  );
  // The two readers differ on purpose: the first gives the file that would be uploaded, the second
  // the one that the author may have chosen in its place.
  const withheld = await findWithheld(
    document,
    files,
    (path) => assets.readPrepared(spaceId, path),
    readAsset,
  );
  const variables = spec.environment?.variables ?? [];
  // The results keep the order of the servers, and the suggested secret slots below rely on that
  // when they look up a destination by index.
  const destinations = await Promise.all(
    spec.mcpServers.map((server) => readDestination(server, readAsset)),
  );

  const content: Omit<BundleReview, 'review_digest' | 'warnings'> = {
    slug: metadata.id,
    name: metadata.name.trim() || metadata.id,
    manifest_digest: digestOfRecord(document),
    assets: references,
    // The author has to choose a file in place of each withheld one that the profile names.
    prepared_assets: files.filter(({ logical_path }) => !withheld.paths.has(logical_path)),
    requirements: {
      environment_variables: variables.map(({ name, sensitive, required }) => ({
        name,
        sensitive,
        required,
      })),
      secret_slots: [...new Set(spec.mcpServers.flatMap(({ secretSlots }) => secretSlots))],
      suggested_environment_variables: variables
        .filter(({ name, sensitive }) => !sensitive && isSecretName(name))
        .map(({ example: _, ...variable }) => ({ ...variable, sensitive: true })),
      suggested_mcp_secret_slots: spec.mcpServers.flatMap(({ id, secretSlots }, index) => {
        const needed = destinations[index]?.shown.secret_slots ?? [];
        // If a server needs the slots A and B but declares only A, just B is suggested. A server
        // that lacks none adds no entry.
        const secret_slots = needed.filter((slot) => !secretSlots.includes(slot));
        return secret_slots.length > 0 ? [{ mcp_id: id, secret_slots }] : [];
      }),
    },
    local_values_excluded: localValues,
  };
  // The warnings are left out: they depend on the language, and only explain the rest.
  const review_digest = digestOfRecord({ version, content });
  const warnings = [...findWarnings(document), ...findUnpinned(destinations), ...withheld.warnings];
  return { ...content, warnings, review_digest };
}

/**
 * Gives one warning for each server whose destination was classified as unstable; other kinds pass
 * silently.
 */
function findUnpinned(destinations: Destination[]): BundleReview['warnings'] {
  const unpinned = destinations.filter(({ shown }) => shown.destination_kind === 'stdio_unstable');
  return unpinned.map(({ shown }) => ({
    code: 'unpinned_server',
    message: say(
      'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.',
      { name: shown.mcp_id },
    ),
  }));
}

/** Also finds references whose author forgot "bundle://": nothing stands for them either. */
function findWarnings({ spec }: WorkspaceConfiguration): BundleReview['warnings'] {
  // Takes instructions, skills and servers together. A reference that is named twice is also
  // reported twice, as duplicates are kept.
  const onlyNamed = [
    ...Object.values(spec.instructions),
    ...spec.skills.map(({ ref }) => ref),
    ...spec.mcpServers.map(({ definition }) => definition),
  ].filter((reference) => !isBundleReference(reference));
  return onlyNamed.map((reference) => ({
    code: 'registry_reference',
    message: say('{name} is only named. No registry is connected that would provide it.', {
      name: reference,
    }),
  }));
}
