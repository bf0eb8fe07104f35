/*
 * Turns an artifact that is only in the cloud into a remote file that the preview can load.
 */
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';

/** Adds the cloud address to an artifact that isn't on this computer. */
export async function resolveArtifactDownload(file: PreviewFile): Promise<PreviewFile> {
  const { assetRef, localPathAvailable, path } = file;
  // Only an explicit `false` leads to the cloud: when `localPathAvailable` is undefined, the file
  // is returned as it is, and so is one that already has a web address.
  if (localPathAvailable !== false || /^https?:\/\//i.test(path)) return file;
  const fileId = assetRef?.chatFileId;
  if (typeof fileId !== 'number') {
    throw new Error('This Artifact has not finished uploading yet.');
  }
  const { download_url } = await cloudGet(at('/api/v1/chat/files/{fileId}/download', { fileId }));
  if (!download_url) throw new Error('Artifact download URL is unavailable.');
  // A copy, so the caller's file keeps its own path. The asset's size wins even when it is 0,
  // because `??` only passes over null and undefined.
  return {
    ...file,
    path: download_url,
    isRemote: true,
    size: assetRef?.size ?? file.size,
    mimeType: assetRef?.contentType ?? file.mimeType,
  };
}
