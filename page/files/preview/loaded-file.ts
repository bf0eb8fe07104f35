import type { FilePreviewDescriptor } from '#bridge/preview-limits.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';

/** A file with what its viewer shows: text, HTML or an address in `content`, or a description. */
export interface LoadedFile extends PreviewFile {
  preview?: FilePreviewDescriptor;
  /** Why it couldn't be read, in the user's language. Empty if nobody says it. */
  failure?: string;
}
