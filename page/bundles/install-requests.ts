/*
 * Turns typed handles into coordinates, fetches the published revision for one, and supplies ids,
 * digests and display texts for the installation. The coordinate that parseBundleCoordinate
 * returns is also what fetchPublishedRevision compares the answer with. The functions keep no
 * state between calls.
 */
import type { ValueRequirement } from '#api/bundle-installs.ts';
import type { CatalogRevision } from '#api/workspace-bundles.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { type Translate, translate } from '#page/foundation/texts/translation.ts';
import { sha256Hex } from './sha256.ts';

/** The handle of one published version, "@publisher/slug@version". */
export interface BundleCoordinate {
  publisher: string;
  slug: string;
  version: number;
  coordinate: string;
}

const NAME = '[a-z0-9][a-z0-9._-]{0,79}';
const COORDINATE = new RegExp(`^@(${NAME})/(${NAME})@([1-9][0-9]*)$`);

/** Null if the text is no handle. */
export function parseBundleCoordinate(text: string): BundleCoordinate | null {
  const coordinate = text.trim();
  const [, publisher, slug, version] = COORDINATE.exec(coordinate) ?? [];
  if (!publisher || !slug) return null;
  return { publisher, slug, version: Number(version), coordinate };
}

/** Fails when it isn't exactly the version that was asked for. */
export async function fetchPublishedRevision(asked: BundleCoordinate): Promise<CatalogRevision> {
  const { publisher, slug, version, coordinate } = asked;
  const path = '/api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}';
  const revision = await cloudGet(at(path, { publisher, slug, version }));
  if (revision.status !== 'published') {
    throw new Error(translate('layout.space-profile-published-only'));
  }
  // One differing field is enough to reject, so callers can rely on having the revision that the
  // handle names.
  const isAsked =
    revision.publisher_namespace === publisher &&
    revision.slug === slug &&
    revision.version === version &&
    revision.coordinate === coordinate;
  if (!isAsked) throw new Error(translate('layout.space-profile-version-mismatch'));
  return revision;
}

/** For example "bundleinstall_" and 32 digits. */
export function newPrefixedId(prefix: string): string {
  // Each byte gives two digits, 10 becoming "0a". Without the padding, an id could miss the 32
  // digits that readInstallSeed demands.
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return `${prefix}_${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** Ties stored secrets to the account that entered them. */
export function accountScopeDigest(actorId: string): Promise<string> {
  // Spaces around the id and its case don't matter. Changing this text changes the scope under
  // which secrets are stored.
  return sha256Hex(`quelix-account:${actorId.trim().toLowerCase()}`);
}

export function valueRequirementLabel(requirement: ValueRequirement): string {
  const { requirement_kind, requirement_key, name, slot_id } = requirement;
  if (requirement_kind === 'environment') {
    // Without a name, "environment:API_KEY" is shown as "API_KEY".
    return name || requirement_key.replace(/^environment:/, '');
  }
  // Without a slot, "mcp:files:token" gives "token". A key that ends in a colon is shown whole.
  return slot_id || requirement_key.split(':').at(-1) || requirement_key;
}

const RUNTIME_ISSUES = {
  connector_runtime_adapter_unavailable: 'connector-unavailable',
  mcp_destination_confirmation_required: 'mcp-review-required',
  multi_agent_runtime_adapter_unavailable: 'multi-agent-unavailable',
  registry_dependencies_unmaterialized: 'registry-pending',
  local_setup_incomplete: 'local-setup-incomplete',
  workspace_bundle_not_materialized: 'install-incomplete',
} as const;

function runtimeIssueText(code: string, t: Translate): string {
  if (code.startsWith('mcp_secret_stdio_runtime_adapter_unavailable:')) {
    return t('layout.workspace-bundle-runtime-secret-mcp-unavailable');
  }
  // The own-property check keeps a code like "toString" from finding an inherited member; unknown
  // codes get the general text.
  const issue = Object.hasOwn(RUNTIME_ISSUES, code)
    ? RUNTIME_ISSUES[code as keyof typeof RUNTIME_ISSUES]
    : 'additional-requirement';
  return t(`layout.workspace-bundle-runtime-${issue}`);
}

export function runtimeIssueTexts(issues: unknown, t: Translate): string[] {
  const codes = Array.isArray(issues) ? issues.filter((one) => typeof one === 'string') : [];
  // Duplicates are removed after translation, because different codes can give the same text.
  return [...new Set(codes.map((code) => runtimeIssueText(code, t)))];
}
