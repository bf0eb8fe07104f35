import type { CsvPreview, PreviewMetadata } from './records.ts';

const KIB = 1024;
const MIB = 1024 * KIB;

export const PreviewLimits = {
  csvScanBytes: 2 * MIB,
  csvRows: 500,
  csvColumns: 50,
  csvCellCharacters: 4096,
  textBytes: MIB,
  richHtmlBytes: MIB,
  officeBytes: 20 * MIB,
  pdfBytes: 100 * MIB,
  imageBytes: 25 * MIB,
  /** Applies to types without a limit of their own. */
  defaultBytes: 20 * MIB,
} as const;

const extensions = (names: string): ReadonlySet<string> => new Set(names.split(' '));

const PREVIEW_TEXT_EXTENSIONS = extensions(
  'md txt json xml yaml yml js jsx ts tsx py java go rs c cpp h hpp css scss sql log sh env',
);
export const PREVIEW_OFFICE_EXTENSIONS = extensions('doc docx ppt pptx xls xlsx');
const PREVIEW_IMAGE_EXTENSIONS = extensions('png jpg jpeg gif webp svg bmp avif heic');
const PREVIEW_STREAM_MEDIA_EXTENSIONS = extensions(
  'mp3 wav ogg flac aac m4a opus mp4 webm mov mkv',
);

export type PreviewBlockReason = 'metadata-unavailable' | 'too-large' | 'unsupported';

/** How a file is read for its preview. */
export type PreviewMode =
  | { mode: 'bounded-csv' | 'range-pdf' | 'bounded-text' | 'full'; limit: number }
  | { mode: 'stream-media'; limit: number | null }
  | { mode: 'blocked'; limit: number; reason: PreviewBlockReason };

/** Describes a preview that shows only part of a file or none of it. */
export type FilePreviewDescriptor =
  | CsvPreview
  | { kind: 'truncated-text'; bytesRead: number; totalBytes: number | null }
  | { kind: 'blocked'; reason: PreviewBlockReason; size: number | null; limit: number }
  | { kind: 'range-pdf'; size: number | null };

/**
 * Used by both page and host, so that the page uses the host's bounded readers for exactly those
 * files that the host refuses to read whole.
 */
export function choosePreviewMode(
  type: string,
  { size, supportsRanges }: Pick<PreviewMetadata, 'size' | 'supportsRanges'>,
): PreviewMode {
  const key = normalizePreviewType(type);
  const blocked = (limit: number): PreviewMode | null => {
    if (size === null) return { mode: 'blocked', limit, reason: 'metadata-unavailable' };
    return size > limit ? { mode: 'blocked', limit, reason: 'too-large' } : null;
  };

  if (key === 'csv' || key === 'tsv') {
    return { mode: 'bounded-csv', limit: PreviewLimits.csvScanBytes };
  }
  if (key === 'pdf') {
    const limit = PreviewLimits.pdfBytes;
    const unsupported: PreviewMode = { mode: 'blocked', limit, reason: 'unsupported' };
    return (
      blocked(limit) ?? (supportsRanges === false ? unsupported : { mode: 'range-pdf', limit })
    );
  }
  if (PREVIEW_STREAM_MEDIA_EXTENSIONS.has(key)) return { mode: 'stream-media', limit: null };
  if (PREVIEW_IMAGE_EXTENSIONS.has(key)) {
    const limit = PreviewLimits.imageBytes;
    return blocked(limit) ?? { mode: 'stream-media', limit };
  }
  if (key === 'html' || PREVIEW_TEXT_EXTENSIONS.has(key)) {
    const limit = key === 'html' ? PreviewLimits.richHtmlBytes : PreviewLimits.textBytes;
    return { mode: size === null || size > limit ? 'bounded-text' : 'full', limit };
  }
  if (PREVIEW_OFFICE_EXTENSIONS.has(key)) {
    const limit = PreviewLimits.officeBytes;
    return blocked(limit) ?? { mode: 'full', limit };
  }
  return { mode: 'bounded-text', limit: PreviewLimits.textBytes };
}

/** Converts an extension, with or without its dot, or a media type to the policy's key. */
export function normalizePreviewType(type: string): string {
  const key = type.trim().toLowerCase();
  if (key === 'application/pdf') return 'pdf';
  if (key.includes('/') && key.includes('csv')) return 'csv';
  if (key.startsWith('text/')) return 'txt';
  return key.replace(/^\./, '');
}
