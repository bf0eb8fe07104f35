import type { GitChangedFile } from '#api/git.ts';
import type { LineCounts } from '#api/line-counts.ts';
import {
  isReviewImagePath,
  REVIEW_IMAGE_LIMIT_BYTES,
  REVIEW_TEXT_LIMIT_BYTES,
} from '#api/reviewed-files.ts';
import { extensionOf } from '#page/foundation/file-names.ts';
import type { ReviewIdentity } from '#page/foundation/tabs/preview-tabs.ts';

/** The texts of a file before and after a run. */
export interface ReviewSides {
  original: string;
  modified: string;
}

/** A file that a run changed. */
export interface ReviewFile {
  id: string;
  path: string;
  status: GitChangedFile['status'];
  /** The local file with the run's version; empty when there is none. */
  absPath: string;
  /** The local copy of what it was before. */
  bakPath: string | null;
  beforeSize: number | null;
  afterSize: number | null;
  binary?: boolean;
  tooLarge: boolean;
  /** The same for pictures. */
  previewTooLarge: boolean;
  /** It was changed, but its earlier version is unknown. */
  beforeUnavailable?: boolean;
  /** Where Git has counted them. */
  lineCounts?: LineCounts;
  loadContent?: () => Promise<ReviewSides>;
  loadPreview?: (side: 'before' | 'after') => Promise<Blob>;
}

/** Whether a file is too large for its changes to be shown. */
export function sizeFlags({
  path,
  beforeSize,
  afterSize,
}: Pick<ReviewFile, 'path' | 'beforeSize' | 'afterSize'>) {
  const larger = Math.max(beforeSize ?? 0, afterSize ?? 0);
  const isImage = isReviewImagePath(path);
  return {
    tooLarge: !isImage && larger > REVIEW_TEXT_LIMIT_BYTES,
    previewTooLarge: isImage && larger > REVIEW_IMAGE_LIMIT_BYTES,
  };
}

export type ReviewPreviewKind = 'markdown' | 'html' | 'json' | 'image';

const RENDERED_TYPES: Record<string, ReviewPreviewKind> = {
  md: 'markdown',
  markdown: 'markdown',
  html: 'html',
  htm: 'html',
  json: 'json',
  svg: 'image',
};

/** How the file can be shown other than as text. */
export function getReviewPreviewKind(path: string): ReviewPreviewKind | null {
  return isReviewImagePath(path) ? 'image' : (RENDERED_TYPES[extensionOf(path)] ?? null);
}

/** The local files that contain both sides. */
export function getReviewFileSides({ status, absPath, bakPath }: ReviewFile) {
  return {
    original: status === 'added' ? null : bakPath,
    modified: status === 'deleted' ? null : absPath || null,
  };
}

export function sameReviewIdentity(
  one: ReviewIdentity | null | undefined,
  other: ReviewIdentity | null | undefined,
): boolean {
  return !!one && one.baseCommit === other?.baseCommit && one.targetCommit === other.targetCommit;
}
