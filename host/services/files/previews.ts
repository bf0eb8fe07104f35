/*
 * Opens accepted files and returns as much of them as a preview needs: raw bytes, a data URL,
 * decoded text, parsed CSV, converted HTML or just metadata. Every operation borrows its file from
 * one helper that closes it afterwards, and content is read by another that never returns more
 * than the requested length. Size limits are checked against the opened file before memory is
 * allocated. Only reading a whole file reports failures in its result; the other operations
 * reject.
 */
import type { FileHandle } from 'node:fs/promises';
import { decodeText } from '#api/decode-text.ts';
import type { HostOperations } from '#bridge/contract.ts';
import { parseCsvPreview } from '#bridge/csv-preview.ts';
import {
  choosePreviewMode,
  normalizePreviewType,
  PREVIEW_OFFICE_EXTENSIONS,
  PreviewLimits,
} from '#bridge/preview-limits.ts';
import type { Log } from '#host/log.ts';
import { ToldError } from '#host/texts/index.ts';
import { type AcceptedFile, type AcceptedPaths, RefusedPath } from './accepted-paths.ts';
import { reportFailure } from './ipc-result.ts';
import { mediaType } from './media-type.ts';

/** The most that fits into one message to the page. */
const MAXIMUM_WHOLE_BYTES = 256 * 1024 * 1024;

interface PreviewsOptions {
  accepted: AcceptedPaths;
  log: Log;
  /** Converts an office document to HTML. Fails for anything else. */
  convertDocument(type: string, content: Buffer): Promise<string>;
}

/** Gives the page a file's content, as far as its preview needs it. */
export function previewOperations({
  accepted,
  log,
  convertDocument,
}: PreviewsOptions): HostOperations {
  // Closes the file whether `use` succeeds or fails, so `use` must finish reading before its
  // promise settles and must not keep the handle.
  async function withFile<T>(path: string, use: (file: AcceptedFile) => Promise<T>): Promise<T> {
    const file = await accepted.open(path);
    try {
      // Without `await`, the file would be closed while `use` is still reading.
      return await use(file);
    } finally {
      await file.handle.close();
    }
  }

  // Expects the whole document. If conversion fails, content without a single zero byte is decoded
  // as text; anything else is treated as binary and fails.
  async function convert(type: string, content: Buffer): Promise<string> {
    try {
      return await convertDocument(type, content);
    } catch (error) {
      log.warn(`[PREVIEW] Could not convert a document of type ${type}: ${error}`);
      // It may be a text file with an office document's extension.
      if (!content.includes(0)) return decodeText(content);
      throw new Error('Document preview conversion failed');
    }
  }

  return {
    async 'read-file'(path) {
      return reportFailure(async () => {
        try {
          return await withFile(path, async ({ handle, size }) => {
            if (size > MAXIMUM_WHOLE_BYTES) throw new ToldError('fileTooLarge');
            // The reported size is the number of bytes read, which is smaller than the file's size
            // on opening if it has shrunk since.
            const { buffer, byteOffset, length } = await readStart(handle, size);
            // A `Buffer` would first be turned into a list of numbers.
            return { data: new Uint8Array(buffer, byteOffset, length), size: length };
          });
        } catch (error) {
          // Here the path exists but is no file, so the user is told that it is a folder. Other
          // refusals are passed on unchanged.
          if (!(error instanceof RefusedPath) || error.reason !== 'no-file') throw error;
          throw new ToldError('pathIsFolder');
        }
      }, 'readFailed');
    },

    async 'read-file-as-data-url'(path) {
      try {
        return await withFile(path, async (file) => {
          const limit = PreviewLimits.imageBytes;
          // The catch below puts "Failed to read file: " in front, so whoever looks for this code
          // must not expect it at the start of the message.
          if (file.size > limit) throw new Error(`FILE_PREVIEW_TOO_LARGE:${file.size}:${limit}`);
          const content = await readStart(file.handle, file.size);
          return `data:${mediaType(path)};base64,${content.toString('base64')}`;
        });
      } catch (error) {
        const { message } = error as Error;
        log.error(`Failed to read file as data URL: ${path} ${message}`);
        throw new Error(`Failed to read file: ${message}`);
      }
    },

    async 'get-preview-metadata'(path) {
      if (/^[a-z][a-z\d+.-]+:\/\//i.test(path)) {
        throw new Error('Preview metadata requires a local file');
      }
      return withFile(path, async ({ size, modifiedAt }) => ({
        size,
        modifiedAt,
        mimeType: mediaType(path),
        supportsRanges: true,
      }));
    },

    async 'read-csv-preview'(path) {
      return withFile(path, async ({ handle, size }) => {
        // Only the start of a large file is read, and it may end in the middle of a row or
        // character. Passing both counts shows the parser whether something is missing.
        const content = await readStart(handle, Math.min(size, PreviewLimits.csvScanBytes));
        const bytesRead = content.length;
        return parseCsvPreview(decodeText(content), { bytesRead, totalBytes: size });
      });
    },

    async 'read-text-preview'(path, limit) {
      const most = PreviewLimits.textBytes;
      // A limit that is missing, 0 or NaN means the maximum. Others are rounded down and kept
      // between 1 and the maximum: 0.5 and -5 become 1.
      const asked = Math.min(Math.max(Math.floor(limit || most), 1), most);
      return withFile(path, async ({ handle, size }) => {
        const content = await readStart(handle, Math.min(size, asked));
        const bytesRead = content.length;
        return { content: decodeText(content), bytesRead, totalBytes: size };
      });
    },

    async 'open-preview-file'(type, path) {
      return withFile(path, async ({ path: place, handle, size }) => {
        // Decides by the size of the opened file, not by one that the page supplies.
        const policy = choosePreviewMode(type, { size });
        if (policy.mode === 'blocked') {
          throw new Error(`FILE_PREVIEW_BLOCKED:${policy.reason}:${size}:${policy.limit}`);
        }
        // The answer is the file's path instead of its content, so that a large PDF needn't pass
        // through here.
        if (policy.mode === 'range-pdf') return place;
        // The remaining modes need only a part of the file, so loading all of it is refused and
        // the error names the mode.
        if (policy.mode !== 'full') {
          throw new Error(`FILE_PREVIEW_REQUIRES_BOUNDED_READER:${policy.mode}`);
        }
        const content = await readStart(handle, size);
        const key = normalizePreviewType(type);
        return PREVIEW_OFFICE_EXTENSIONS.has(key) ? convert(key, content) : decodeText(content);
      });
    },
  };
}

/** Reads the first bytes of a file, or fewer if it has become shorter. */
async function readStart(handle: FileHandle, length: number): Promise<Buffer> {
  // This memory isn't cleared and may hold old data, so the part that stays unfilled must never be
  // returned.
  const content = Buffer.allocUnsafe(length);
  let filled = 0;
  while (filled < length) {
    // One read may deliver less than requested, hence the loop. If 10 bytes are expected but only
    // 6 remain, the next read returns 0 and the result has 6 bytes.
    const { bytesRead } = await handle.read(content, filled, length - filled, filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return content.subarray(0, filled);
}
