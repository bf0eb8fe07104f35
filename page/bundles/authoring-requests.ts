/*
 * Sends the requests with which an author looks up a bundle by its slug, creates or changes it,
 * and uploads files to one of its revisions. What resolveWorkspaceBundle finds fits the existing
 * field of ensureWorkspaceBundle, which decides between creating, changing and leaving the bundle
 * alone. buildAuthorReview sends nothing: it seals a review with a digest.
 */
import { canonicalJson } from '#api/canonical-json.ts';
import {
  type AuthorReview,
  type BundleAsset,
  stripBundleScheme,
  type WorkspaceBundle,
} from '#api/workspace-bundles.ts';
import { sha256Hex } from '#page/foundation/digests.ts';
import {
  cloudGet,
  cloudMultipartPost,
  cloudPatch,
  cloudPost,
} from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';

export type PublishableVisibility = AuthorReview['visibility'];

/** The user's bundle of this name; null when there is none. */
export function resolveWorkspaceBundle(slug: string): Promise<WorkspaceBundle | null> {
  return cloudGet('/api/v1/workspace-bundles:resolve', { slug }).catch((error) => {
    // Other failures are passed on. Taken as null, a lost connection would look like a free slug
    // and lead to creating a bundle.
    if (isNotFound(error)) return null;
    throw error;
  });
}

interface WantedBundle {
  slug: string;
  spaceId: string;
  name: string;
  visibility: PublishableVisibility;
  /** The bundle as the cloud has it, if it exists. */
  existing: WorkspaceBundle | null;
}

/** Creates the bundle, or updates its name and visibility. */
export async function ensureWorkspaceBundle(wanted: WantedBundle): Promise<WorkspaceBundle> {
  const { slug, spaceId: workspace_id, name, visibility, existing } = wanted;
  if (!existing) {
    // Built from the space and the slug alone, so a repeated attempt carries the same id: space s1
    // and slug kitchen give "workspace-config-create:s1:kitchen".
    const client_request_id = `workspace-config-create:${workspace_id}:${slug}`;
    const created = { slug, workspace_id, client_request_id, name, visibility };
    return cloudPost('/api/v1/workspace-bundles', created);
  }
  if (existing.workspace_id !== workspace_id) {
    throw new Error(translate('layout.space-profile-slug-in-use'));
  }
  // Where versions are shared one by one, a private one doesn't take the public ones away.
  const isOpen = existing.visibility === 'public' && existing.latest_published_visibility;
  // If "private" is asked for such a public bundle, it stays public; with the same name too, the
  // next line returns it without a request.
  const wantedVisibility = isOpen ? 'public' : visibility;
  if (existing.name === name && existing.visibility === wantedVisibility) return existing;
  if (existing.visibility === 'team') {
    throw new Error(translate('layout.space-profile-team-sharing-admin'));
  }
  // The expected values are those the caller last read, so that the cloud can notice a change made
  // in between.
  return cloudPatch(at('/api/v1/workspace-bundles/{bundleId}', { bundleId: existing.id }), {
    expected_name: existing.name,
    expected_visibility: existing.visibility,
    name,
    visibility: wantedVisibility,
  });
}

interface AssetUpload {
  bundleId: string;
  revisionId: string;
  reference: string;
  file: File;
  /** Of the file that it replaces. */
  expectedOldDigest: string | undefined;
}

export function uploadBundleAsset(upload: AssetUpload): Promise<BundleAsset> {
  const { bundleId, revisionId, reference, file, expectedOldDigest } = upload;
  const form = new FormData();
  form.set('logical_path', stripBundleScheme(reference));
  form.set('provenance', 'bundle_author');
  form.set('executable', 'false');
  // Left out for a file that replaces nothing.
  if (expectedOldDigest) form.set('expected_old_digest', expectedOldDigest);
  form.set('file', file);
  const path = '/api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}/assets';
  return cloudMultipartPost(at(path, { bundleId, revisionId }), form);
}

/** Adds a digest of everything that the author saw and agreed to. */
export async function buildAuthorReview(
  reviewed: Omit<AuthorReview, 'review_digest'>,
): Promise<AuthorReview> {
  // Compares code units and not by locale, so the order, and with it the digest, is the same in
  // every language. toSorted leaves the caller's array as it was.
  const selected_assets = reviewed.selected_assets.toSorted((a, b) =>
    a.logical_path < b.logical_path ? -1 : a.logical_path > b.logical_path ? 1 : 0,
  );
  const sealed = { ...reviewed, selected_assets };
  // The digest covers the sorted review without the digest itself, so whoever recomputes it has to
  // leave review_digest out.
  return { ...sealed, review_digest: await sha256Hex(canonicalJson(sealed)) };
}
