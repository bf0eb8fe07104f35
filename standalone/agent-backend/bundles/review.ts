import type { BundleReview } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { assetReferences, digestOfRecord, isNamedAsset } from '../../bundles/manifest.ts';
import { say } from '../../texts/index.ts';
import { readDestination } from '../profiles/destinations.ts';
import type { ProfileAssets } from '../profiles/profile-assets.ts';

/** Names of variables that probably contain secrets. */
const SECRET_NAME = /(^|_)(TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIALS?|PRIVATE_KEY|API_?KEY)(_|$)/i;

interface Reviewed {
  spaceId: string;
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
  const references = assetReferences(document);
  const files = await assets.list(spaceId);
  const variables = spec.environment?.variables ?? [];
  const destinations = await Promise.all(
    spec.mcpServers.map((server) =>
      readDestination(server, (reference) => assets.read(spaceId, reference)),
    ),
  );

  const content: Omit<BundleReview, 'review_digest' | 'warnings'> = {
    slug: metadata.id,
    name: metadata.name.trim() || metadata.id,
    manifest_digest: digestOfRecord(document),
    assets: references,
    prepared_assets: files.filter(({ logical_path }) => isNamedAsset(logical_path, references)),
    requirements: {
      environment_variables: variables.map(({ name, sensitive, required }) => ({
        name,
        sensitive,
        required,
      })),
      secret_slots: [...new Set(spec.mcpServers.flatMap(({ secretSlots }) => secretSlots))],
      suggested_environment_variables: variables
        .filter(({ name, sensitive }) => !sensitive && SECRET_NAME.test(name))
        .map(({ example: _, ...variable }) => ({ ...variable, sensitive: true })),
      suggested_mcp_secret_slots: spec.mcpServers.flatMap(({ id, secretSlots }, index) => {
        const needed = destinations[index]?.shown.secret_slots ?? [];
        const secret_slots = needed.filter((slot) => !secretSlots.includes(slot));
        return secret_slots.length > 0 ? [{ mcp_id: id, secret_slots }] : [];
      }),
    },
    local_values_excluded: localValues,
  };
  // The warnings are left out: they depend on the language, and follow from the document.
  const review_digest = digestOfRecord({ version, content });
  return { ...content, warnings: findWarnings(document), review_digest };
}

function findWarnings({ spec }: WorkspaceConfiguration): BundleReview['warnings'] {
  const fromRegistry = [
    ...spec.skills.map(({ ref }) => ref),
    ...spec.mcpServers.map(({ definition }) => definition),
  ].filter((reference) => reference.startsWith('registry://'));
  return fromRegistry.map((reference) => ({
    code: 'registry_reference',
    message: say('{name} is only named. No registry is connected that would provide it.', {
      name: reference,
    }),
  }));
}
