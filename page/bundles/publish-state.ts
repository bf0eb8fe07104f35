import {
  type BundleReview,
  type BundleRevision,
  stripBundleScheme,
  type WorkspaceBundle,
} from '#api/workspace-bundles.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { PublishableVisibility } from './authoring-requests.ts';

const MAX_BUNDLE_ASSETS = 512;
export const MAX_BUNDLE_ASSET_BYTES = 16 * 1024 * 1024;
const MAX_BUNDLE_TOTAL_BYTES = 128 * 1024 * 1024;

export interface PublishState {
  review: BundleReview | null;
  isLoading: boolean;
  isBusy: boolean;
  error: string | null;
  visibility: PublishableVisibility;
  existingBundle: WorkspaceBundle | null;
  /** The cloud has this version, but this computer hasn't recorded it. */
  alreadyPublished: BundleRevision | null;
  /** The published version is older than what the user sees. */
  hasConcurrentEdits: boolean;
  /** By the references of the review. */
  files: ReadonlyMap<string, File>;
  isPackageConfirmed: boolean;
  isReviewConfirmed: boolean;
  /** With this handle others can install the new version. */
  publishedHandle: string | null;
}

/** Returns the references for which the author has to choose a file. */
export function manualAssetsOf({ assets, prepared_assets = [] }: BundleReview): string[] {
  const prepared = new Set(
    prepared_assets.map(({ logical_path }) => stripBundleScheme(logical_path)),
  );
  return assets.filter((reference) => !prepared.has(stripBundleScheme(reference)));
}

export function preparedBytesOf({ prepared_assets = [] }: BundleReview): number {
  return prepared_assets.reduce((sum, { size_bytes }) => sum + size_bytes, 0);
}

export function assetCountOf(review: BundleReview): number {
  return manualAssetsOf(review).length + (review.prepared_assets?.length ?? 0);
}

/** Returns which limit the files exceed, in the user's language, or null. */
export function limitMessage({ review, files }: PublishState): string | null {
  if (!review) return null;
  const sizes = [...files.values()].map(({ size }) => size);
  const total = sizes.reduce((sum, size) => sum + size, preparedBytesOf(review));
  const all = [...sizes, ...(review.prepared_assets ?? []).map(({ size_bytes }) => size_bytes)];
  if (assetCountOf(review) > MAX_BUNDLE_ASSETS) {
    const count = MAX_BUNDLE_ASSETS;
    return translate('layout.workspace-bundle-save-asset-count-limit', { count });
  }
  if (total > MAX_BUNDLE_TOTAL_BYTES) {
    return translate('layout.workspace-bundle-save-total-asset-limit');
  }
  return all.some((size) => size > MAX_BUNDLE_ASSET_BYTES)
    ? translate('layout.workspace-bundle-save-per-file-asset-limit')
    : null;
}

export function hasSuggestions({ requirements }: BundleReview): boolean {
  return (
    requirements.suggested_environment_variables.length > 0 ||
    requirements.suggested_mcp_secret_slots.length > 0
  );
}

export function isReadyToPublish(state: PublishState): boolean {
  const { review, isLoading, files, isPackageConfirmed, isReviewConfirmed } = state;
  return (
    review !== null &&
    !isLoading &&
    manualAssetsOf(review).every((reference) => files.has(reference)) &&
    (isPackageConfirmed || !review.prepared_assets?.length) &&
    !hasSuggestions(review) &&
    limitMessage(state) === null &&
    isReviewConfirmed
  );
}
