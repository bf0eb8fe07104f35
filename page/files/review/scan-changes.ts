import type { GitChanges } from '#api/git.ts';
import type { LineCounts } from '#api/line-counts.ts';
import type { User } from '#api/user.ts';
import type { Host } from '#page/foundation/host.tsx';
import { previewRootsDeclared } from '#page/foundation/preview-roots.ts';
import { RequestError } from '#page/foundation/requests/service-response.ts';
import {
  fetchRunChangeBlob,
  fetchRunChangeContent,
  fetchRunChanges,
} from '#page/foundation/spaces/space-git.ts';
import { isLocalLegacySpaceId } from '#page/foundation/spaces/space-state.ts';
import type { ReviewIdentity } from '#page/foundation/tabs/preview-tabs.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { findBackupChanges, findOverlayChanges } from './local-changes.ts';
import { SidesError } from './read-sides.ts';
import { type ReviewFile, sameReviewIdentity, sizeFlags } from './review-file.ts';

/** The run whose changes are looked for, and where. */
export interface ReviewPlace {
  runId: string;
  projectId: string | null;
  spaceId: string | null;
  spaceRoot: string | null;
  user: User | null;
  /** The session keeps its changes apart from the Space's files. */
  hasOverlays: boolean;
  /** The local files that the run's task has listed. */
  taskFilePaths: string[];
  /** Those of them that the run didn't create. */
  editedFilePaths: string[];
}

export interface ReviewScanResult {
  files: ReviewFile[];
  /** Null: to be counted from the files. */
  totals: LineCounts | null;
  /** There are more files than these. */
  truncated: boolean;
  /** The changes can only be found in the desktop application. */
  desktopOnly: boolean;
  reviewIdentity: ReviewIdentity | null;
  /** What the review was about has changed since it was opened. */
  stale: boolean;
}

export const NO_CHANGES: ReviewScanResult = {
  files: [],
  totals: null,
  truncated: false,
  desktopOnly: false,
  reviewIdentity: null,
  stale: false,
};

const { compare } = new Intl.Collator();

/** Called when the files have changed since. Returns whether the changes are looked for again. */
type OnOutdated = (found: ReviewIdentity) => boolean;

/** @param pinned What the review compared when it was opened. */
export async function scanChanges(
  place: ReviewPlace,
  { desktopApi }: Host,
  pinned: ReviewIdentity | undefined,
  onOutdated: OnOutdated = () => false,
): Promise<ReviewScanResult> {
  if (!place.runId) return NO_CHANGES;
  const result =
    (await scanGit(place, pinned, onOutdated)) ??
    (pinned ? { ...NO_CHANGES, stale: true } : await scanLocalFiles(place, desktopApi));
  const files = result.files.toSorted(
    (one, other) => compare(one.path, other.path) || compare(one.id, other.id),
  );
  return { ...result, files };
}

/** Returns null when no versions were kept of the run. */
async function scanGit(
  { projectId, spaceId, user, runId }: ReviewPlace,
  pinned: ReviewIdentity | undefined,
  onOutdated: OnOutdated,
): Promise<ReviewScanResult | null> {
  if (!projectId || !spaceId || !user || isLocalLegacySpaceId(spaceId)) return null;
  const changes = await fetchRunChanges(runId, spaceId, user).catch(noVersions);
  if (!changes || changes.available === false) return null;

  const { base_commit: baseCommit, target_commit: targetCommit, totals, truncated } = changes;
  const reviewIdentity = baseCommit && targetCommit ? { baseCommit, targetCommit } : null;
  const result = { ...NO_CHANGES, totals, truncated, reviewIdentity };
  if (pinned && !sameReviewIdentity(pinned, reviewIdentity)) return { ...result, stale: true };

  async function load<Part>(request: Promise<Part>): Promise<Part> {
    return request.catch((error) => {
      const isOutdated = error instanceof RequestError && error.status === 409;
      if (!isOutdated || !reviewIdentity || !onOutdated(reviewIdentity)) throw error;
      // What is found next takes this file's place.
      return new Promise(() => {});
    });
  }
  const files = changes.files.map((file) => {
    const versions = reviewIdentity && { ...reviewIdentity, path: file.path };
    return {
      ...gitFile(runId, file),
      ...(versions && {
        loadContent: async () => {
          if (file.status === 'deleted' && file.before_unavailable) {
            throw new SidesError('no_before_content');
          }
          return textsOf(await load(fetchRunChangeContent(runId, spaceId, user, versions)));
        },
        ...(file.binary && {
          loadPreview: (side: 'before' | 'after') =>
            load(fetchRunChangeBlob(runId, spaceId, user, { ...versions, side })).catch(sayIfGone),
        }),
      }),
    };
  });
  return { ...result, files };
}

function sayIfGone(error: unknown): never {
  const isGone = error instanceof RequestError && error.status === 404;
  throw isGone ? new Error(translate('layout.review-copy-gone')) : error;
}

function noVersions(error: unknown): null {
  if (error instanceof RequestError && [404, 409].includes(error.status)) return null;
  throw error;
}

type GitFile = Extract<GitChanges, { files: unknown }>['files'][number];

function gitFile(runId: string, file: GitFile): ReviewFile {
  const { path, status, binary, added_lines: added, removed_lines: removed } = file;
  const sizes = { beforeSize: file.before_size ?? null, afterSize: file.after_size ?? null };
  return {
    id: `run-git:${runId}:${path}`,
    path,
    status,
    binary,
    absPath: '',
    bakPath: null,
    ...sizes,
    ...sizeFlags({ path, ...sizes }),
    beforeUnavailable: file.before_unavailable,
    lineCounts: added == null || removed == null ? undefined : { added, removed },
  };
}

function textsOf({ before, after }: Awaited<ReturnType<typeof fetchRunChangeContent>>) {
  if (before.too_large || after.too_large) throw new SidesError('too_large');
  if (before.binary || after.binary) throw new SidesError('binary');
  if (before.copy_gone || after.copy_gone) throw new SidesError('copy_gone');
  return { original: before.content ?? '', modified: after.content ?? '' };
}

async function scanLocalFiles(
  place: ReviewPlace,
  desktopApi: Host['desktopApi'],
): Promise<ReviewScanResult> {
  if (!desktopApi) return { ...NO_CHANGES, desktopOnly: true };
  const { spaceId, projectId, runId, hasOverlays } = place;
  // The host shows nothing of other folders.
  await previewRootsDeclared();
  const files =
    hasOverlays && spaceId && projectId
      ? await findOverlayChanges(desktopApi, { spaceId, projectId, runId })
      : await findBackupChanges(desktopApi, place);
  return { ...NO_CHANGES, files };
}
