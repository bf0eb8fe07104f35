/*
 * Takes one draft of a Space's configuration through local checks, cloud validation, uploads and
 * the final publish call, keeping all progress in a Zustand store. loadReview has to succeed
 * first, because whileBusy does nothing while the review is null. publish then hands that review
 * to publishReviewed, which sends its requests one after another and ends in record, where the
 * handle is set. The answers about assets and revisions are compared with the digests, sizes and
 * paths known so far, and a mismatch stops the work. Errors become text in the store instead of
 * reaching the caller.
 */
import { createStore } from 'zustand/vanilla';
import { createTurns } from '#api/turns.ts';
import type { User } from '#api/user.ts';
import {
  type BundleAsset,
  type BundleReview,
  type BundleRevision,
  stripBundleScheme,
  type WorkspaceBundle,
} from '#api/workspace-bundles.ts';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import { actorIdOf } from '#page/foundation/account/current-user.ts';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import {
  localGet,
  localMultipartPost,
  localPost,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  buildAuthorReview,
  ensureWorkspaceBundle,
  type PublishableVisibility,
  resolveWorkspaceBundle,
  uploadBundleAsset,
} from './authoring-requests.ts';
import {
  isReadyToPublish,
  MAX_BUNDLE_ASSET_BYTES,
  manualAssetsOf,
  type PublishState,
} from './publish-state.ts';

/**
 * The draft is read once, when the store is created. A newer draft version therefore needs a new
 * store.
 */
interface PublishOptions {
  spaceId: string;
  user: User;
  draft: WorkspaceConfigurationDraft;
}

export type BundlePublish = ReturnType<typeof createBundlePublish>;

/**
 * Publishes one version of a Space's profile as a bundle. After an interruption, publishing again continues
 * where it stopped.
 */
export function createBundlePublish({ spaceId, user, draft }: PublishOptions) {
  // isLoading starts as true although no request runs yet; loadReview sets it to false when it
  // ends.
  const store = createStore<PublishState>(() => ({
    review: null,
    isLoading: true,
    isBusy: false,
    error: null,
    visibility: 'private',
    existingBundle: null,
    alreadyPublished: null,
    hasConcurrentEdits: false,
    files: new Map(),
    isPackageConfirmed: false,
    isReviewConfirmed: false,
    publishedHandle: null,
  }));
  const { getState, setState } = store;
  const { version, document } = draft;
  // The revision that this document makes, compared with what the cloud reports. It is separate
  // from version, which tells the local backend which draft is meant.
  const { revision: number } = document.metadata;
  const inTurn = createTurns();
  const fail = (error: unknown) =>
    setState({ error: reasonOf(error, translate('layout.workspace-bundle-save-publish-failed')) });

  // The result of readBundle goes into the store before the review does. If the bundle turns out
  // to be unusable, the review stays as it was, null on a first load, and whileBusy then refuses
  // to work.
  async function loadReview(): Promise<void> {
    setState({ isLoading: true, error: null });
    try {
      const review = await fetchReview();
      const bundle = await resolveWorkspaceBundle(review.slug);
      if (bundle) setState(await readBundle(bundle, review));
      showReview(review);
    } catch (error) {
      fail(error);
    } finally {
      setState({ isLoading: false });
    }
  }

  async function fetchReview(): Promise<BundleReview> {
    const answer = await localGet(
      at('/spaces/{spaceId}/workspace-configuration/review', { spaceId }),
      user,
    );
    // With another draft version, the review would describe other content than the document that
    // publishReviewed sends to the cloud.
    if (answer.draft_version === version) return answer.review;
    throw new Error(translate('layout.workspace-bundle-save-local-configuration-changed'));
  }

  function showReview(review: BundleReview): void {
    // Files already chosen survive a new review as long as it still wants them. With files for a
    // and b and a review that wants b and c, only b is kept and c is still to be chosen.
    const wanted = manualAssetsOf(review);
    const files = [...getState().files].filter(([reference]) => wanted.includes(reference));
    setState({ review, files: new Map(files) });
  }

  /** A definition may name more files, which the author then has to choose as well. */
  async function readDefinition(reference: string, file: File): Promise<void> {
    setState({ isLoading: true });
    try {
      // The file goes to the local backend before the review is fetched again, so that the new
      // review can take the definition into account.
      await preflight([{ reference, file }]);
      showReview(await fetchReview());
    } catch (error) {
      // Read again after the requests, since the map may have been replaced meanwhile. The
      // comparison is by File object, so another file under the same reference is left alone and
      // this error is dropped.
      const { files } = getState();
      // The author may have chosen another one already.
      if (files.get(reference) !== file) return;
      setState({ files: without(files, reference) });
      fail(error);
    } finally {
      setState({ isLoading: false });
    }
  }

  async function readBundle(
    bundle: WorkspaceBundle,
    review: BundleReview,
  ): Promise<Partial<PublishState>> {
    // Without a published visibility, the bundle's current one counts. The default applies to
    // undefined only, not to null.
    const { visibility, latest_published_visibility: latest = visibility } = bundle;
    if (bundle.workspace_id !== spaceId) {
      throw new Error(translate('layout.workspace-bundle-save-slug-belongs-to-another-space'));
    }
    if (visibility === 'team' || latest === 'team') {
      throw new Error(translate('layout.workspace-bundle-save-team-sharing-unavailable'));
    }
    const published = await findPublished(bundle);
    if (published && !isPublishedRevisionFor(published, review)) {
      throw new Error(translate('layout.workspace-bundle-save-invalid-published-revision'));
    }
    // Replaces the initial 'private', so the author starts from the visibility that was last
    // published.
    return { visibility: latest, existingBundle: bundle, alreadyPublished: published };
  }

  /** The version that this document makes, when it is published already. */
  async function findPublished(bundle: WorkspaceBundle): Promise<BundleRevision | null> {
    // Looks at the latest published revision only. If the document makes revision 3, a latest
    // revision of 3 is returned, while 2 or 4 gives null.
    const revisionId = bundle.latest_published_revision_id;
    if (!revisionId) return null;
    const path = '/api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}';
    const latest = await cloudGet(at(path, { bundleId: bundle.id, revisionId }));
    return latest.revision === number ? latest : null;
  }

  /** Records the published version on this computer, and shows its handle. */
  async function record(
    bundle: WorkspaceBundle,
    revision: Pick<BundleRevision, 'id' | 'revision'>,
    manifest_digest: string,
  ): Promise<void> {
    // Saved locally before the handle is shown. If this request fails, publishedHandle stays
    // unset, and publishing again finds the revision through findPublished and comes straight back
    // here.
    await localPost(at('/spaces/{spaceId}/workspace-configuration/published', { spaceId }), {
      ...user,
      expected_version: version,
      revision_id: revision.id,
      manifest_digest,
      actor_id: actorIdOf(user),
    });
    // The digests can differ when the version was published earlier, because the callers then pass
    // the digest of the published revision. For a package named demo and revision 3, the handle is
    // demo@3.
    setState({
      hasConcurrentEdits: manifest_digest !== getState().review?.manifest_digest,
      publishedHandle: `${bundle.package_name}@${revision.revision}`,
    });
  }

  async function whileBusy(work: (review: BundleReview) => Promise<void>): Promise<void> {
    // Nothing is awaited between this check and setting isBusy, so two quick calls can't both get
    // through.
    const { review, isBusy } = getState();
    if (!review || isBusy) return;
    setState({ isBusy: true, error: null });
    try {
      await work(review);
    } catch (error) {
      fail(error);
    } finally {
      setState({ isBusy: false });
    }
  }

  // Uses the review it was given throughout, even if the store gets another one meanwhile, so that
  // all the checks refer to the same digests. Both local preflights come before the first cloud
  // request, so an unusable file stops the work early.
  async function publishReviewed(review: BundleReview): Promise<void> {
    const { visibility, existingBundle } = getState();
    const known = await preflight(await readChosen(review));
    const prepared = await preflightPrepared(review);

    const { slug, name } = review;
    const wanted = { slug, name, spaceId, visibility, existing: existingBundle };
    const bundle = await ensureWorkspaceBundle(wanted);
    // Kept even if a later step fails, so that the next attempt passes this bundle on as the
    // existing one.
    setState({ existingBundle: bundle });
    // An earlier attempt may have published and then failed to record it. In that case only the
    // local record is still needed, and validation and uploads are skipped.
    const published = await findPublished(bundle);
    if (published) {
      if (!isPublishedRevisionFor(published, review)) throw failure('cloud-revision-mismatch');
      return record(bundle, published, published.manifest_digest);
    }

    const bundleId = bundle.id;
    const validated = await cloudPost(
      at('/api/v1/workspace-bundles/{bundleId}/revisions:validate', { bundleId }),
      // The backend may just have found that the former slug is taken.
      { manifest: { ...document, metadata: { ...document.metadata, id: slug } } },
    );
    // The cloud has to arrive at the same revision and digest as the local review. Otherwise the
    // author would publish something other than what was reviewed.
    if (validated.revision !== number || validated.manifest_digest !== review.manifest_digest) {
      throw failure('cloud-validation-mismatch');
    }
    if (validated.status === 'published') {
      return record(bundle, validated, validated.manifest_digest);
    }

    // The elements are awaited from left to right, so the prepared files are sent only after the
    // manual ones are done.
    const selected_assets = [
      ...(await uploadManual(bundleId, validated, known)),
      ...(await uploadPrepared(review, validated, prepared)),
    ];
    // Names the assets as the upload receipts describe them, together with the digests of the
    // review and the chosen visibility.
    const author_review = await buildAuthorReview({
      presented_review_digest: review.review_digest,
      manifest_digest: review.manifest_digest,
      visibility,
      selected_assets,
    });
    const receipt = await cloudPost(
      at('/api/v1/workspace-bundles/{bundleId}/revisions:publish', { bundleId }),
      {
        revision_id: validated.id,
        expected_manifest_digest: review.manifest_digest,
        author_review,
      },
    );
    // The receipt has to be for the very revision that was validated. Without this check, record
    // could save the id of a different one.
    const isExpected =
      receipt.status === 'published' &&
      receipt.id === validated.id &&
      receipt.manifest_digest === review.manifest_digest;
    if (!isExpected) throw failure('invalid-publish-receipt');
    await record(bundle, receipt, review.manifest_digest);
  }

  /** A browser no longer reads a file that has changed since it was chosen, so the author has to choose it again. */
  async function readChosen(review: BundleReview): Promise<ChosenFile[]> {
    const chosen: ChosenFile[] = [];
    for (const reference of manualAssetsOf(review)) {
      // Read anew in each round, because isReadable waits and the author may change the files in
      // between.
      const { files } = getState();
      const file = files.get(reference);
      if (!file || !(await isReadable(file))) {
        // Stops at the first missing or unreadable file. Withdrawing the confirmation makes the
        // author confirm again once another file is chosen.
        setState({ files: without(files, reference), isReviewConfirmed: false });
        throw failure('select-asset-for-path', { path: reference });
      }
      chosen.push({ reference, file });
    }
    return chosen;
  }

  interface ChosenFile {
    reference: string;
    file: File;
  }
  // Adds the path, size and digest that the local backend found. uploadManual later holds the
  // cloud's receipts against them.
  type KnownFile = ChosenFile & Pick<BundleAsset, 'logical_path' | 'size_bytes' | 'content_digest'>;

  /** Sends one file at a time, like the uploads below, because they may be large. */
  async function preflight(chosen: ChosenFile[]): Promise<KnownFile[]> {
    const known: KnownFile[] = [];
    const path = at('/spaces/{spaceId}/workspace-configuration/asset-preflight', { spaceId }, user);
    for (const { reference, file } of chosen) {
      const form = new FormData();
      form.set('logical_path', reference);
      form.set('file', file);
      const receipt = await localMultipartPost(path, form);
      const isExpected =
        receipt.logical_path === stripBundleScheme(reference) && receipt.size_bytes === file.size;
      if (!isExpected) throw failure('local-preflight-mismatch', { path: reference });
      known.push({ reference, file, ...receipt });
    }
    return known;
  }

  const reviewedDraft = (review: BundleReview) => ({
    ...user,
    expected_version: version,
    expected_manifest_digest: review.manifest_digest,
    expected_review_digest: review.review_digest,
  });

  async function preflightPrepared(review: BundleReview): Promise<BundleAsset[]> {
    const { prepared_assets: expected = [] } = review;
    if (expected.length === 0) return [];
    const answer = await localPost(
      at('/spaces/{spaceId}/workspace-configuration/prepared-assets:preflight', { spaceId }),
      reviewedDraft(review),
    );
    // Sorting makes the order irrelevant, while a missing, additional or repeated asset still
    // counts as a difference: a, b equals b, a but not a, a, b.
    const identities = (assets: BundleAsset[]) => assets.map(assetIdentity).sort().join('\n');
    const isSame =
      answer.space_id === spaceId &&
      answer.draft_version === version &&
      answer.manifest_digest === review.manifest_digest &&
      answer.review_digest === review.review_digest &&
      identities(answer.assets) === identities(expected);
    if (!isSame) throw failure('prepared-assets-changed');
    // Same as the expected assets except perhaps for the scheme in the paths, which assetIdentity
    // ignores.
    return answer.assets;
  }

  async function uploadManual(
    bundleId: string,
    revision: BundleRevision,
    known: KnownFile[],
  ): Promise<BundleAsset[]> {
    const receipts: BundleAsset[] = [];
    for (const { reference, file, logical_path, content_digest, size_bytes } of known) {
      // When an earlier attempt already left a file at this path, its digest is sent along as the
      // old one. It is undefined when the revision lists none.
      const expectedOldDigest = digestAt(revision, logical_path);
      const upload = { bundleId, revisionId: revision.id, reference, file, expectedOldDigest };
      const receipt = await uploadBundleAsset(upload);
      const isExpected =
        receipt.logical_path === logical_path &&
        receipt.content_digest === content_digest &&
        receipt.size_bytes === size_bytes &&
        receipt.provenance === 'bundle_author' &&
        receipt.executable === false;
      if (!isExpected) throw failure('cloud-asset-receipt-mismatch', { path: reference });
      receipts.push(receiptOf(receipt));
    }
    return receipts;
  }

  async function uploadPrepared(
    review: BundleReview,
    revision: BundleRevision,
    prepared: BundleAsset[],
  ): Promise<BundleAsset[]> {
    const receipts: BundleAsset[] = [];
    for (const one of prepared) {
      const { logical_path, content_digest } = one;
      // digestAt compares paths exactly, so the scheme has to go first. Without an old digest, the
      // spread below adds no field at all.
      const oldDigest = digestAt(revision, stripBundleScheme(logical_path));
      const { asset } = await localPost(
        at('/spaces/{spaceId}/workspace-configuration/prepared-assets:upload', { spaceId }),
        {
          ...reviewedDraft(review),
          logical_path,
          content_digest,
          ...(oldDigest && { expected_old_digest: oldDigest }),
        },
      );
      // The scheme is checked separately because assetIdentity strips it and would hide that it is
      // still there.
      const isExpected =
        !asset.logical_path.startsWith('bundle://') && assetIdentity(asset) === assetIdentity(one);
      if (!isExpected)
        throw failure('cloud-prepared-asset-receipt-mismatch', { path: logical_path });
      receipts.push(receiptOf(asset));
    }
    return receipts;
  }

  return {
    store,
    loadReview,

    async publish(): Promise<void> {
      if (isReadyToPublish(getState())) await whileBusy(publishReviewed);
    },
    /** For a version that only the cloud knows. */
    finishSavingLocally: () =>
      whileBusy(async () => {
        // Both come from readBundle. If either is null, nothing is recorded.
        const { existingBundle: bundle, alreadyPublished: revision } = getState();
        if (bundle && revision) await record(bundle, revision, revision.manifest_digest);
      }),

    async chooseFile(reference: string, file: File): Promise<void> {
      const others = without(getState().files, reference);
      // A file of exactly the limit is accepted. A larger one also removes the earlier choice for
      // this reference, so an old file isn't published by mistake.
      if (file.size > MAX_BUNDLE_ASSET_BYTES) {
        const error = failure('file-exceeds-limit', { fileName: file.name }).message;
        return setState({ files: others, error, isReviewConfirmed: false });
      }
      const files = new Map([...others, [reference, file]]);
      setState({ files, error: null, isReviewConfirmed: false });
      // Only definitions are sent to the local backend right away, as they can change the review.
      // Other files wait for the preflight in publishReviewed.
      const isDefinition = document.spec.mcpServers.some((one) => one.definition === reference);
      if (isDefinition) await inTurn(() => readDefinition(reference, file));
    },
    setVisibility(visibility: PublishableVisibility): void {
      // Choosing the same visibility again must not discard the confirmations.
      if (visibility === getState().visibility) return;
      setState({ visibility, isPackageConfirmed: false, isReviewConfirmed: false });
    },
    confirmPackage: (isPackageConfirmed: boolean) =>
      setState({ isPackageConfirmed, isReviewConfirmed: false }),
    confirmReview: (isReviewConfirmed: boolean) => setState({ isReviewConfirmed }),
  };
}

/**
 * Reads at most one byte, so large files cost nothing. An empty file counts as readable, and a
 * failed read gives false instead of rejecting.
 */
function isReadable(file: File): Promise<boolean> {
  const start = file.slice(0, 1).arrayBuffer();
  return start.then(
    () => true,
    () => false,
  );
}

/**
 * Returns a new map rather than changing the given one, which may be the one in the store, where
 * subscribers compare by reference.
 */
function without(files: PublishState['files'], reference: string): Map<string, File> {
  return new Map([...files].filter(([other]) => other !== reference));
}

type FailureText =
  | 'select-asset-for-path'
  | 'file-exceeds-limit'
  | 'local-preflight-mismatch'
  | 'prepared-assets-changed'
  | 'cloud-revision-mismatch'
  | 'cloud-validation-mismatch'
  | 'cloud-asset-receipt-mismatch'
  | 'cloud-prepared-asset-receipt-mismatch'
  | 'invalid-publish-receipt';

function failure(text: FailureText, values: { path?: string; fileName?: string } = {}): Error {
  return new Error(translate(`layout.workspace-bundle-save-${text}`, values));
}

function digestAt({ assets }: BundleRevision, path: string): string | undefined {
  return assets.find(({ logical_path }) => logical_path === path)?.content_digest;
}

/** Keeps only the fields that the author's review may contain. */
function receiptOf(asset: BundleAsset): BundleAsset {
  const { logical_path, content_digest, media_type, size_bytes, provenance, executable } = asset;
  return { logical_path, content_digest, media_type, size_bytes, provenance, executable };
}

/**
 * The separator keeps neighbouring fields apart: without it, path a1 with digest b would equal
 * path a with digest 1b.
 */
function assetIdentity(asset: BundleAsset): string {
  const { content_digest, media_type, size_bytes, executable, provenance } = asset;
  const path = stripBundleScheme(asset.logical_path);
  const flag = executable ? '1' : '0';
  return [path, content_digest, media_type, size_bytes, flag, provenance].join('\0');
}

/**
 * Doesn't compare the digest with the review's, only its form of 64 lowercase hexadecimal digits.
 * Different content under the same slug and revision passes, and record reports it as concurrent
 * edits.
 */
function isPublishedRevisionFor(revision: BundleRevision, { slug }: BundleReview): boolean {
  const { metadata } = revision.manifest;
  return (
    revision.status === 'published' &&
    /^[0-9a-f]{64}$/.test(revision.manifest_digest) &&
    metadata.id === slug &&
    metadata.revision === revision.revision
  );
}
