/*
 * Parses the handle of a published bundle version and fetches that version and its files, checking
 * each answer before passing it on. The result of parseBundleCoordinate goes into
 * fetchPublishedRevision, whose revision then supplies the path and the expected digests for
 * fetchPublishedText.
 */
import { decodeText } from '#api/decode-text.ts';
import type { CatalogRevision } from '#api/workspace-bundles.ts';
import { findDamage } from '#api/workspace-configuration-schema.ts';
import { sha256Hex } from '#page/foundation/digests.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { bytesOf } from '#page/foundation/requests/service-response.ts';
import { TranslatedError, translate } from '#page/foundation/texts/translation.ts';

/** Names one published version: "@publisher/slug@version". Users know it as the handle. */
export interface BundleCoordinate {
  publisher: string;
  slug: string;
  version: number;
  coordinate: string;
}

/**
 * One to 80 characters, of which the first is a lower-case letter or a digit, so neither ".a" nor
 * a name of 81 letters fits.
 */
const NAME = '[a-z0-9][a-z0-9._-]{0,79}';
const COORDINATE = new RegExp(`^@(${NAME})/(${NAME})@([1-9][0-9]*)$`);

/** Returns null if the text isn't a valid handle. */
export function parseBundleCoordinate(text: string): BundleCoordinate | null {
  const coordinate = text.trim();
  // exec returns null for text that doesn't match; the empty array then leaves all parts
  // undefined.
  const [, publisher, slug, version] = COORDINATE.exec(coordinate) ?? [];
  if (!publisher || !slug) return null;
  return { publisher, slug, version: Number(version), coordinate };
}

/** Fails if the cloud answers with anything but the requested version, or if that is damaged. */
export async function fetchPublishedRevision(asked: BundleCoordinate): Promise<CatalogRevision> {
  const { publisher, slug, version, coordinate } = asked;
  const path = '/api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}';
  const revision = await cloudGet(at(path, { publisher, slug, version }));
  if (revision.status !== 'published') {
    throw new TranslatedError(() => translate('layout.space-profile-published-only'));
  }
  const isAsked =
    revision.publisher_namespace === publisher &&
    revision.slug === slug &&
    revision.version === version &&
    revision.coordinate === coordinate;
  if (!isAsked) throw new TranslatedError(() => translate('layout.space-profile-version-mismatch'));
  // Checked before the revision is returned, so callers don't receive a manifest in which damage
  // was found.
  if (findDamage(revision.manifest).length > 0) {
    throw new TranslatedError(() => translate('layout.space-profile-damaged'));
  }
  return revision;
}

/** Fails if what the cloud sends isn't the file that the version names. */
export async function fetchPublishedText(
  { publisher_namespace: publisher, slug, version }: CatalogRevision,
  { id: assetId, content_digest }: CatalogRevision['assets'][number],
): Promise<string> {
  const path =
    '/api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}/assets/{assetId}';
  const answer = await cloudGet(at(path, { publisher, slug, version, assetId }));
  const bytes = await bytesOf(answer);
  // Hashes the bytes as they arrived and not the decoded text, since decoding can turn different
  // bytes into the same characters.
  if ((await sha256Hex(bytes)) !== content_digest) {
    throw new TranslatedError(() => translate('layout.space-profile-damaged'));
  }
  return decodeText(bytes);
}
