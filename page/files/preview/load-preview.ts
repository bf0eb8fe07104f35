import type { DesktopIpc } from '#bridge/contract.ts';
import { parseCsvPreview } from '#bridge/csv-preview.ts';
import { toLocalFileTwin, toLocalFileUrl } from '#bridge/local-file-address.ts';
import {
  choosePreviewMode,
  normalizePreviewType,
  PREVIEW_OFFICE_EXTENSIONS,
  PreviewLimits,
} from '#bridge/preview-limits.ts';
import type { CsvPreview, PreviewMetadata } from '#bridge/records.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { fileKind, getFileType } from '../file-kinds.ts';
import type { LoadedFile } from './loaded-file.ts';
import { type FileStart, isServedByBackend, probeFileMetadata, readStart } from './remote-file.ts';

interface LoadOptions {
  /** Absent where the page can't reach the computer. */
  desktopIpc?: DesktopIpc;
  signal?: AbortSignal;
}

/** The two places that a file can come from. */
interface Source {
  metadata(): Promise<PreviewMetadata>;
  /** For players, pictures and PDF frames. At the same address, a file that has changed would look as before. */
  address(modifiedAt: number | undefined): string;
  readStart(limit: number, size: number | null): Promise<FileStart>;
  readTable(size: number | null): Promise<CsvPreview>;
  /** Documents come as HTML. Absent where nothing converts them. */
  convert?(type: string): Promise<string>;
}

/**
 * Reads as much of a file as its viewer needs, and never more than the preview's limits. Fails when
 * `signal` fires, or when the file can't be read.
 */
export async function loadFilePreview(
  file: PreviewFile,
  options: LoadOptions,
): Promise<LoadedFile> {
  const { signal } = options;
  const source = sourceOf(file, options);
  signal?.throwIfAborted();
  const metadata = source ? await source.metadata() : { size: file.size ?? null };
  signal?.throwIfAborted();

  const { size } = metadata;
  const type = getFileType(file) || file.type || metadata.mimeType || '';
  const loaded: LoadedFile = {
    ...file,
    size: size ?? undefined,
    modifiedAt: metadata.modifiedAt ?? file.modifiedAt,
    mimeType: metadata.mimeType ?? file.mimeType,
    content: undefined,
    preview: undefined,
    failure: undefined,
  };
  const blocked = (limit: number): LoadedFile => ({
    ...loaded,
    preview: { kind: 'blocked', reason: 'unsupported', size, limit },
  });
  if (!source) return blocked(PreviewLimits.defaultBytes);

  const choice = choosePreviewMode(type, metadata);
  // Let the player try formats that it may not support: showing a film's bytes as text would be useless.
  const isPlayed = ['audio', 'video', 'image'].includes(fileKind(file) ?? '');
  if (choice.mode === 'stream-media' || (isPlayed && choice.mode === 'bounded-text')) {
    return { ...loaded, content: source.address(loaded.modifiedAt) };
  }
  switch (choice.mode) {
    case 'blocked':
      return {
        ...loaded,
        preview: { kind: 'blocked', reason: choice.reason, size, limit: choice.limit },
      };
    case 'range-pdf':
      return {
        ...loaded,
        content: source.address(loaded.modifiedAt),
        preview: { kind: 'range-pdf', size },
      };
  }

  const { mode, limit } = choice;
  if (mode === 'bounded-csv') {
    const preview = await source.readTable(size);
    signal?.throwIfAborted();
    return { ...loaded, preview };
  }
  if (mode === 'full' && PREVIEW_OFFICE_EXTENSIONS.has(normalizePreviewType(type))) {
    if (!source.convert) return blocked(limit);
    const content = await source.convert(type).catch((error) => {
      console.warn('Failed to convert a document:', error);
      return undefined;
    });
    signal?.throwIfAborted();
    return content === undefined ? blocked(limit) : { ...loaded, content };
  }
  const { text, bytesRead, totalBytes } = await source.readStart(limit, size);
  signal?.throwIfAborted();
  // Text files don't contain this character, so the file is binary.
  if (text.includes('\0')) return blocked(limit);
  const isWhole = mode === 'full' && totalBytes === bytesRead;
  return {
    ...loaded,
    content: text,
    ...(!isWhole && { preview: { kind: 'truncated-text', bytesRead, totalBytes } }),
  };
}

export function isRemoteFile({ isRemote, path }: Pick<PreviewFile, 'isRemote' | 'path'>): boolean {
  return isRemote === true || /^https?:\/\//i.test(path);
}

/** Undefined for a file on the computer when the page can't reach it. */
function sourceOf(file: PreviewFile, { desktopIpc, signal }: LoadOptions): Source | undefined {
  const { path } = file;
  if (isRemoteFile(file)) {
    return {
      metadata: () => remoteMetadata(file, signal),
      address: (modifiedAt) => (isServedByBackend(path) ? `${path}&modified=${modifiedAt}` : path),
      readStart: (limit, size) => readStart(path, limit, size, signal),
      async readTable(size) {
        const { text, ...range } = await readStart(path, PreviewLimits.csvScanBytes, size, signal);
        return parseCsvPreview(text, range);
      },
    };
  }
  if (!desktopIpc) return undefined;
  return {
    metadata: () => desktopIpc.invoke('get-preview-metadata', path),
    address(modifiedAt) {
      // Players need the twin to seek, frames to load at all.
      const address = fileKind(file) === 'image' ? toLocalFileUrl(path) : toLocalFileTwin(path);
      return `${address}&modified=${modifiedAt}`;
    },
    async readStart(limit) {
      const start = await desktopIpc.invoke('read-text-preview', path, limit);
      return { ...start, text: start.content };
    },
    readTable: () => desktopIpc.invoke('read-csv-preview', path),
    convert: (type) => desktopIpc.invoke('open-preview-file', type, path),
  };
}

async function remoteMetadata(file: PreviewFile, signal?: AbortSignal): Promise<PreviewMetadata> {
  const { path, size, modifiedAt, mimeType, supportsRanges } = file;
  const needsRanges = getFileType(file) === 'pdf' && supportsRanges !== true;
  if (size !== undefined && !needsRanges) return { size, modifiedAt, mimeType, supportsRanges };
  const found = await probeFileMetadata(path, signal);
  return {
    size: found.size ?? size ?? null,
    modifiedAt: found.modifiedAt ?? modifiedAt,
    mimeType: found.mimeType ?? mimeType,
    supportsRanges: found.supportsRanges,
  };
}
