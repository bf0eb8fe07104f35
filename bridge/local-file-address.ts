/**
 * Local files have two addresses, both served by the host. Images, scripts and style sheets load
 * from the `localfile:` one; frames, and media in which the user can seek, need its https twin.
 */
const SCHEME = 'localfile:';
const TWIN_ORIGIN = 'https://localfile.app.internal';

/** Leaves text that already is an address unchanged. */
export function toLocalFileUrl(path: string): string {
  return /^(localfile|https?|blob|data):/i.test(path)
    ? path
    : `${SCHEME}//preview/?path=${encodePath(path)}`;
}

export function toLocalFileTwin(path: string): string {
  return `${TWIN_ORIGIN}/?path=${encodePath(path)}`;
}

/** Returns the path behind either kind of address, or null for any other address. */
export function localFilePath(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const { protocol, origin, host, pathname, searchParams } = new URL(address);
  const isTwin = origin === TWIN_ORIGIN;
  if (protocol !== SCHEME && !isTwin) return null;
  try {
    // In a previewed document, relative references are resolved against the address's own path.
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
  // Only on Windows does a backslash separate folders. Elsewhere it may be part of a name.
  return encodeURIComponent(path.startsWith('/') ? path : path.replaceAll('\\', '/'));
}
