/*
 * Stores bundles and their numbered versions, and serves published versions to other accounts. A
 * version starts as a draft when its profile is validated, then gets its files one by one, and is
 * published once the author's review matches exactly what is stored. From then on it stays as it
 * is. Records hold the descriptions, while the files lie in a folder under the digests of their
 * contents. Steps that wait for the disk look at the stored record again afterwards, since another
 * request may have changed it.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import mime from 'mime';
import type { CloudRequests } from '#api/cloud.ts';
import type {
  AuthorReview,
  BundleAsset,
  BundleRevision,
  WorkspaceBundle,
} from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import type { Records } from '#disk/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import {
  allAssetReferences,
  assetReferences,
  checkAssetPath,
  checkConfiguration,
  digestOfRecord,
  isNamedAsset,
  LARGEST_ASSET,
  LARGEST_BUNDLE,
  MOST_ASSETS,
  sha256,
} from '../bundles/manifest.ts';
import { Refused, type Routes, requiredFile, requiredText } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';

/**
 * The two omitted fields are not stored. They are worked out for each answer, so they can't
 * disagree with the owner or the latest version.
 */
interface StoredBundle
  extends Omit<WorkspaceBundle, 'package_name' | 'latest_published_visibility'> {
  /**
   * The id of the account. Answers contain it only as part of the package name.
   */
  owner: number;
}
interface StoredRevision extends BundleRevision {
  bundle: string;
  /** How its author shared it. Older versions have no record and are shared like their bundle. */
  visibility?: WorkspaceBundle['visibility'];
}

/** Published Space profiles, with their files. */
class Bundles {
  private readonly bundles;
  private readonly revisions;

  constructor(
    records: Records,
    /** Contains the files, named by their digests. */
    private readonly folder: string,
  ) {
    this.bundles = records.table<StoredBundle>('bundles');
    this.revisions = records.table<StoredRevision>('bundle_revisions');
  }

  find(caller: Account, slug: string): StoredBundle {
    const found = this.ofSlug(caller.id, slug);
    if (found) return found;
    throw new Refused(404, say('There is no bundle of this name'));
  }

  /**
   * Only the named fields are taken over, so other fields in a request don't reach the record.
   */
  create(caller: Account, given: Omit<StoredBundle, 'id' | 'owner'>): StoredBundle {
    const { slug, workspace_id, name, visibility } = given;
    // Allows 1 to 80 characters, starting with a lower-case letter or a digit: "notes.v2" passes,
    // "-notes" and "Notes" don't.
    if (!/^[a-z0-9][a-z0-9._-]{0,79}$/.test(slug)) {
      throw new Refused(422, say('"{name}" can\'t be the name of a bundle', { name: slug }));
    }
    const existing = this.ofSlug(caller.id, slug);
    // A repeated request must not make a second one.
    if (existing?.workspace_id === workspace_id) return existing;
    if (existing) throw new Refused(409, say('Another Space has published a bundle of this name'));
    const id = `bundle_${randomUUID()}`;
    return this.bundles.put(id, { id, owner: caller.id, slug, workspace_id, name, visibility });
  }

  /**
   * An unknown id and someone else's bundle get the same answer, so the answer doesn't reveal
   * which ids exist.
   */
  owned(caller: Account, id: string): StoredBundle {
    const bundle = this.bundles.get(id);
    if (bundle?.owner === caller.id) return bundle;
    throw new Refused(404, say('There is no such bundle'));
  }

  /**
   * The loop has to run before the bundle is stored. It writes down the old visibility, which
   * can't be found any more once the new one has replaced it. Without that, opening a private
   * bundle would also open its older versions.
   */
  change(bundle: StoredBundle, change: Partial<StoredBundle>): StoredBundle {
    // Versions without a record of their sharing keep what they have.
    for (const one of this.revisions.all()) {
      // Drafts are left out because publishing gives them a visibility.
      const isUnrecorded =
        one.bundle === bundle.id && one.status === 'published' && !one.visibility;
      if (isUnrecorded) this.put({ ...one, visibility: bundle.visibility });
    }
    // The stored record goes over the one passed in, which may be old by now: publish holds its
    // copy while it checks files. A new name saved in the meantime is kept this way.
    return this.bundles.put(bundle.id, { ...bundle, ...this.bundles.get(bundle.id), ...change });
  }

  /**
   * The version must belong to the given bundle. Otherwise the id of one's own bundle could be
   * combined with a version of someone else's.
   */
  revision(bundle: StoredBundle, id: string): StoredRevision {
    const revision = this.revisions.get(id);
    if (revision?.bundle === bundle.id) return revision;
    throw new Refused(404, say('There is no such version'));
  }

  /** Stores the profile as a draft of its revision, unless that revision is already published. */
  validate(bundle: StoredBundle, manifest: WorkspaceConfiguration): StoredRevision {
    const { id, revision } = manifest.metadata;
    // In a profile, the id is the bundle's slug, not its record's id.
    if (id !== bundle.slug) throw new Refused(422, say('This profile belongs to another bundle'));
    if (revision < 1) throw new Refused(422, 'Versions are counted from 1');
    const known = this.revisions
      .all()
      .find((one) => one.bundle === bundle.id && one.revision === revision);
    const manifest_digest = digestOfRecord(manifest);
    // A published version is returned even if the given profile differs, so callers have to
    // compare the digest. An unchanged draft is returned with the files it already has.
    if (known?.status === 'published' || known?.manifest_digest === manifest_digest) return known;
    const references = assetReferences(manifest);
    for (const reference of references) checkAssetPath(reference);
    // A changed draft keeps its id and those files that the new profile still names, so they
    // needn't be uploaded again.
    return this.put({
      id: known?.id ?? `revision_${randomUUID()}`,
      bundle: bundle.id,
      revision,
      status: 'validated',
      manifest,
      manifest_digest,
      assets: (known?.assets ?? []).filter((one) => isNamedAsset(one.logical_path, references)),
    });
  }

  async addAsset(revision: StoredRevision, form: FormData): Promise<BundleAsset> {
    const text = (name: string) => String(form.get(name) ?? '');
    const logical_path = checkAssetPath(requiredText({ path: text('logical_path') }, 'path'));
    const file = requiredFile(form);
    // Checked before the contents are read into memory.
    if (file.size > LARGEST_ASSET)
      throw new Refused(413, say('This file is too large for a bundle'));
    const bytes = new Uint8Array(await file.arrayBuffer());
    const asset: BundleAsset = {
      logical_path,
      content_digest: sha256(bytes),
      media_type: mime.getType(logical_path) ?? 'application/octet-stream',
      size_bytes: bytes.length,
      provenance: text('provenance'),
      executable: text('executable') === 'true',
    };
    // The file is written before a record mentions it, so a record never points to a file that is
    // still missing.
    await writeWholeFile(this.placeOf(asset), bytes);

    // Another file may have been added in the meantime.
    const latest = this.revisions.get(revision.id) ?? revision;
    if (latest.status === 'published')
      throw new Refused(409, say('A published version never changes'));
    const old = latest.assets.find((one) => one.logical_path === logical_path);
    // The uploader says which contents it expects to replace, and nothing for a new path. If two
    // windows replace the same file, the second one still names the old digest and is refused.
    if ((old?.content_digest ?? '') !== text('expected_old_digest')) {
      throw new Refused(
        409,
        say('{path} was changed meanwhile. Publish again.', { path: logical_path }),
      );
    }
    // The replaced file is taken out first, so that it counts neither towards the number nor
    // towards the size. Replacing one of 10 files leaves 10.
    const assets = [...latest.assets.filter((one) => one !== old), asset];
    const size = assets.reduce((sum, { size_bytes }) => sum + size_bytes, 0);
    if (assets.length > MOST_ASSETS || size > LARGEST_BUNDLE) {
      throw new Refused(413, say('The bundle has become too large'));
    }
    // Nothing is awaited between reading the latest record and this line, so files uploaded at the
    // same time don't overwrite each other's entries.
    this.put({ ...latest, assets });
    return asset;
  }

  async publish(
    bundle: StoredBundle,
    revision: StoredRevision,
    review: AuthorReview,
  ): Promise<StoredRevision> {
    // Publishing again is harmless: it returns the version as it was published, without looking at
    // the new review.
    if (revision.status === 'published') return revision;
    // The digest covers the rest of the review, so it has to be separated before the rest is
    // hashed.
    const { review_digest, ...reviewed } = review;
    const visibility = readVisibility(review.visibility);
    // Hashes each whole entry and not just the contents, so a file whose media type or executable
    // flag has changed no longer counts as the reviewed one.
    const selected = new Set(review.selected_assets.map(digestOfRecord));
    // An earlier attempt may have left other files.
    const assets = revision.assets.filter((asset) => selected.has(digestOfRecord(asset)));
    // If two files were selected and one was replaced after the review, only one still matches, 1
    // differs from 2, and publishing is refused. A public version also needs a public bundle.
    const isSealed =
      digestOfRecord(reviewed) === review_digest &&
      review.manifest_digest === revision.manifest_digest &&
      (visibility === 'private' || bundle.visibility === 'public') &&
      assets.length === selected.size;
    if (!isSealed) {
      throw new Refused(409, say('This is not what was reviewed. Review the bundle again.'));
    }
    await this.checkFiles(revision.manifest, assets);
    // Another window may have published it in the meantime.
    const latest = this.revisions.get(revision.id);
    if (latest?.status === 'published') return latest;
    // Built from the revision that was checked, not from the latest record, so that exactly the
    // reviewed profile and files are published.
    const published = this.put({ ...revision, assets, status: 'published', visibility });
    this.change(bundle, { latest_published_revision_id: published.id });
    return published;
  }

  /** Refuses a version with a file too few or too many. */
  private async checkFiles(manifest: WorkspaceConfiguration, assets: BundleAsset[]): Promise<void> {
    const find = (reference: string) =>
      assets.find(({ logical_path }) => logical_path === checkAssetPath(reference));
    // The reader lets references be looked up inside the files too. It gives null for a file that
    // isn't there, so that the search goes on and the check below can name the missing file.
    const references = await allAssetReferences(manifest, async (reference) => {
      const asset = find(reference);
      return asset ? this.read(asset) : null;
    });
    const missing = references.find((reference) => !find(reference));
    if (missing) throw new Refused(409, say('The file {path} is missing', { path: missing }));
    // The reverse check: each file must also be named by the profile or by one of the files.
    const unnamed = assets.find(({ logical_path }) => !isNamedAsset(logical_path, references));
    if (!unnamed) return;
    throw new Refused(422, say("The profile doesn't name {path}", { path: unnamed.logical_path }));
  }

  /**
   * Undefined as long as no version has been published.
   */
  latestVisibility(bundle: StoredBundle): WorkspaceBundle['visibility'] | undefined {
    const latest = this.revisions.get(bundle.latest_published_revision_id ?? '');
    return latest && visibilityOf(latest, bundle);
  }

  /** For everyone but its owner, a private version looks as if it didn't exist. */
  published(
    caller: Account,
    { publisher, slug, version }: Record<'publisher' | 'slug' | 'version', string>,
  ): StoredRevision {
    // "user-7" gives 7. Any other form gives NaN, which equals no owner, so the request ends in
    // the same refusal as an unknown bundle.
    const owner = Number(/^user-(\d+)$/.exec(publisher)?.[1]);
    const bundle = this.ofSlug(owner, slug);
    const found = this.revisions
      .all()
      .find((one) => one.bundle === bundle?.id && String(one.revision) === version);
    if (bundle && found?.status === 'published') {
      // Both must be public. Closing a bundle hides all its versions from others, while opening it
      // doesn't open a version that was published as private.
      const isPublic = bundle.visibility === 'public' && visibilityOf(found, bundle) === 'public';
      if (isPublic || bundle.owner === caller.id) return found;
    }
    throw new Refused(404, say('There is no published version with this handle, or it is private'));
  }

  async read(asset: BundleAsset): Promise<Uint8Array> {
    return readFile(this.placeOf(asset));
  }

  private put(revision: StoredRevision): StoredRevision {
    return this.revisions.put(revision.id, revision);
  }

  /**
   * Slugs are unique only within one account. The create method keeps them so by looking here
   * first.
   */
  private ofSlug(owner: number, slug: string): StoredBundle | undefined {
    return this.bundles.all().find((one) => one.owner === owner && one.slug === slug);
  }

  /**
   * Equal contents share one file, even across bundles, so a file may still be in use after one
   * version drops it. The path from the profile plays no part in the name on disk.
   */
  private placeOf({ content_digest }: BundleAsset): string {
    return join(this.folder, content_digest);
  }
}

export function bundleRoutes(records: Records, folder: string): Routes<CloudRequests, Account> {
  const bundles = new Bundles(records, folder);
  const show = ({ owner, ...bundle }: StoredBundle): WorkspaceBundle => ({
    ...bundle,
    latest_published_visibility: bundles.latestVisibility({ owner, ...bundle }),
    package_name: `@user-${owner}/${bundle.slug}`,
  });
  const CATALOG = '/api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}';

  return {
    'GET /api/v1/workspace-bundles:resolve': ({ caller, query }) =>
      show(bundles.find(caller, requiredText(query, 'slug'))),
    'POST /api/v1/workspace-bundles': ({ caller, body }) => {
      // Needed by create, which compares this id with that of an existing bundle. If both were
      // undefined, it would return no bundle instead of making one.
      requiredText(body, 'workspace_id');
      return show(bundles.create(caller, { ...body, visibility: readVisibility(body.visibility) }));
    },
    'PATCH /api/v1/workspace-bundles/{bundleId}': ({ caller, parameters, body }) => {
      const bundle = bundles.owned(caller, parameters.bundleId);
      // The request says what its author saw. If the name or the visibility has changed since,
      // nothing is saved, so that a newer choice isn't overwritten unseen.
      if (bundle.name !== body.expected_name || bundle.visibility !== body.expected_visibility) {
        throw new Refused(409, say('This bundle was changed meanwhile. Review it again.'));
      }
      const visibility = readVisibility(body.visibility);
      return show(bundles.change(bundle, { name: body.name, visibility }));
    },
    'POST /api/v1/workspace-bundles/{bundleId}/revisions:validate': ({
      caller,
      parameters,
      body,
    }) =>
      bundles.validate(
        bundles.owned(caller, parameters.bundleId),
        checkConfiguration(body.manifest),
      ),
    'GET /api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}': ({ caller, parameters }) =>
      bundles.revision(bundles.owned(caller, parameters.bundleId), parameters.revisionId),
    'POST /api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}/assets': ({
      caller,
      parameters,
      body,
    }) => {
      // The bundle is looked up first because this is what checks the owner. The version is then
      // only accepted as part of that bundle.
      const bundle = bundles.owned(caller, parameters.bundleId);
      return bundles.addAsset(bundles.revision(bundle, parameters.revisionId), body);
    },
    'POST /api/v1/workspace-bundles/{bundleId}/revisions:publish': ({
      caller,
      parameters,
      body,
    }) => {
      const bundle = bundles.owned(caller, parameters.bundleId);
      const revision = bundles.revision(bundle, requiredText(body, 'revision_id'));
      // The id alone isn't enough, because validating a changed profile replaces the draft under
      // the same id.
      if (revision.manifest_digest !== body.expected_manifest_digest) {
        throw new Refused(409, say('The profile was changed meanwhile. Review it again.'));
      }
      return bundles.publish(bundle, revision, body.author_review);
    },
    // The const assertion keeps the key's literal type, so that it still matches the route's name
    // in the request types.
    [`GET ${CATALOG}` as const]: ({ caller, parameters }) => {
      const { id, revision, assets, status, manifest, manifest_digest } = bundles.published(
        caller,
        parameters,
      );
      const { publisher, slug } = parameters;
      return {
        revision_id: id,
        status,
        publisher_namespace: publisher,
        slug,
        version: revision,
        coordinate: `@${publisher}/${slug}@${revision}`,
        manifest,
        manifest_digest,
        assets: assets.map((asset, index) => ({ id: String(index), ...asset })),
      };
    },
    [`GET ${CATALOG}/assets/{assetId}` as const]: async ({ caller, parameters }) => {
      // The id is the position in the list that the route above gave out. It stays valid because a
      // published version's files don't change. Text that isn't a number finds nothing and gets a
      // 404.
      const asset = bundles.published(caller, parameters).assets[Number(parameters.assetId)];
      if (!asset) throw new Refused(404, 'The version has no such file');
      return new Response(new Uint8Array(await bundles.read(asset)), {
        headers: { 'Content-Type': 'application/octet-stream' },
      });
    },
  };
}

function visibilityOf(
  { visibility }: StoredRevision,
  bundle: StoredBundle,
): WorkspaceBundle['visibility'] {
  return visibility ?? bundle.visibility;
}

/** This service has no teams. */
function readVisibility(given: unknown): 'private' | 'public' {
  // Checked at run time because the value comes from a request, where its declared type guarantees
  // nothing.
  if (given === 'private' || given === 'public') return given;
  throw new Refused(422, 'A bundle is private or public');
}
