import { localDelete, localPost } from '#page/foundation/requests/local-backend.ts';
import type { ChatAttachment } from '../chat/task/task-types.ts';

/**
 * Call this with files that the user has removed from a message. Deletes the application's copies of
 * them, but never the user's own files, nor what was sent.
 */
export function discardAttachments(files: readonly ChatAttachment[]): void {
  if (files.length === 0) return;
  localDelete('/files', { paths: pathsOf(files) }).catch((error) =>
    console.warn('Removed attachments could not be deleted:', error),
  );
}

/** Returns the paths of the files that don't exist any more. */
export async function findMissing(files: readonly ChatAttachment[]): Promise<string[]> {
  return (await localPost('/files/missing', { paths: pathsOf(files) })).paths;
}

const pathsOf = (files: readonly ChatAttachment[]) => files.map(({ filePath }) => filePath);
