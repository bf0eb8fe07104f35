/** The last part of a path that may come from any system; empty when there is none. */
export function lastPathSegment(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? '';
}

/** In lower case. Hidden files such as ".env" have none. */
export function extensionOf(name: string): string {
  const [, extension = ''] = /[^.]\.([^.]+)$/.exec(name) ?? [];
  return extension.toLowerCase();
}

/** Joins them as the system does that the folder is on. `relativePath` has slashes. */
export function joinPath(folder: string, relativePath: string): string {
  const isWindows = folder.includes('\\') && !folder.includes('/');
  const separator = isWindows ? '\\' : '/';
  return folder.replace(/[\\/]+$/, '') + separator + relativePath.replaceAll('/', separator);
}

/** The path as seen from the folder, with slashes. Empty if it leads elsewhere. */
export function pathInFolder(folder: string | null | undefined, path: string): string {
  if (!folder) return '';
  const start = `${folder.replaceAll('\\', '/').replace(/\/+$/, '')}/`;
  const place = path.replaceAll('\\', '/');
  return place.startsWith(start) ? place.slice(start.length) : '';
}
