import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { fetchAsDataUrl } from './remote-file.ts';

/** Reads a file that a document names, as a data address. */
export type ReadAsset = (reference: string) => Promise<string>;

/**
 * Reads other files of the same session from the backend. Undefined for files from elsewhere.
 * `beforeReading` is told their addresses.
 */
export function remoteAssetReader(
  { path }: Pick<PreviewFile, 'path'>,
  beforeReading?: (address: string) => Promise<void>,
): ReadAsset | undefined {
  const address = new URL(path, location.href);
  const start = address.searchParams.get('path');
  if (!start) return undefined;
  return async (reference) => {
    const asset = new URL(address);
    asset.searchParams.set('path', resolveReference(start, reference));
    await beforeReading?.(asset.href);
    return fetchAsDataUrl(asset.href);
  };
}

/** A reference that starts with "/" starts from the root folder, as on a server. */
export function resolveReference(documentPath: string, reference: string): string {
  const place = documentPath.replaceAll('\\', '/').split('/').map(encodeURIComponent).join('/');
  const { pathname } = new URL(reference.replaceAll('\\', '/'), `https://root/${place}`);
  return decodeURIComponent(pathname.slice(1));
}
