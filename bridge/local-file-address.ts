/**
 * Local files have two addresses that the host answers. Images, scripts and style sheets load from
 * the `localfile:` one; frames and media that the user seeks in need its twin on the web's own scheme.
 */
const SCHEME = 'localfile:';
const TWIN_ORIGIN = 'https://localfile.app.internal';

/** A text that is an address already stays as it is. */
export function toLocalFileUrl(path: string): string {
  return /^(localfile|https?|blob|data):/i.test(path)
    ? path
    : `${SCHEME}//preview/?path=${encodePath(path)}`;
}

export function toLocalFileTwin(path: string): string {
  return `${TWIN_ORIGIN}/?path=${encodePath(path)}`;
}

/** The path that either address names, or null for any other address. */
export function localFilePath(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const { protocol, origin, host, pathname, searchParams } = new URL(address);
  const isTwin = origin === TWIN_ORIGIN;
  if (protocol !== SCHEME && !isTwin) return null;
  try {
    // Relative references of a document become paths of the address, one folder after the other.
    const named = isTwin || host === 'preview' || host === '';
    const path = named
      ? (searchParams.get('path') ?? decodeURIComponent(pathname))
      : decodeURIComponent(`/${host}${pathname}`);
    return path.replace(/^\/(?=[a-z]:)/i, '');
  } catch {
    return null;
  }
}

function encodePath(path: string): string {
  return encodeURIComponent(path.replaceAll('\\', '/'));
}
