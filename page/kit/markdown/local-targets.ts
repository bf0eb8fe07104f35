/** What leads out of the computer's files, and what a template fills in later. */
const NOT_LOCAL =
  /^(?!file:)(?:[a-z][a-z\d+.-]*:\/\/|mailto:|tel:|data:|vbscript:|javascript:|\/\/|#)|\$\{/i;

/** The path of the file that a link or an image names, or null when it names something else. */
export function localPath(target: string, basePath?: string): string | null {
  const trimmed = target.trim();
  if (!trimmed || NOT_LOCAL.test(trimmed)) return null;
  const written = trimmed
    .replace(/^file:\/\/(?:localhost(?=\/))?/i, '')
    // A section of the file.
    .replace(/(\.\w+)#[^/\\.]*$/, '$1');
  // The parser encodes blanks and all but Latin letters.
  const path = decodeTarget(written).replace(/^\/(?=[a-z]:)/i, '');
  return basePath && !isAbsolutePath(path) ? joinContentPath(basePath, path) : path;
}

/** The target as it was written, as far as that can be told. */
export function decodeTarget(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function isAbsolutePath(path: string): boolean {
  return /^(?:\/|[a-z]:[\\/]|\\\\)/i.test(path);
}

/** With the folder's own kind of slashes, as other lists of files have the same path. */
export function joinContentPath(folder: string, path: string): string {
  if (isAbsolutePath(path)) return path;
  const isWindows = /^(?:[a-z]:|\\\\)/i.test(folder);
  const slashes = isWindows ? /[\\/]+/ : /\/+/;
  const [, root = '', below = ''] = /^([a-z]:[\\/]?|\\\\|\/?)(.*)$/is.exec(folder) ?? [];
  const segments: string[] = [];
  for (const segment of [...below.split(slashes), ...path.split(slashes)]) {
    if (segment === '..') segments.pop();
    else if (segment && segment !== '.') segments.push(segment);
  }
  return root + segments.join(isWindows && !folder.includes('/') ? '\\' : '/');
}
