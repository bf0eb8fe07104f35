import { decodeTarget } from './decode-target.ts';

/** Web addresses and the like, and templates that are filled in later. */
const NOT_LOCAL =
  /^(?!file:)(?:[a-z][a-z\d+.-]*:\/\/|mailto:|tel:|data:|vbscript:|javascript:|\/\/|#)|\$\{/i;

/** Returns the path of the file that a link or image points to, or null for anything else. */
export function localPath(target: string, basePath?: string): string | null {
  const trimmed = target.trim();
  if (!trimmed || NOT_LOCAL.test(trimmed)) return null;
  const written = trimmed
    .replace(/^file:\/\/(?:localhost(?=\/))?/i, '')
    // Drop the section of the file.
    .replace(/(\.\w+)#[^/\\.]*$/, '$1');
  // The parser has encoded spaces and non-Latin letters.
  const path = decodeTarget(written).replace(/^\/(?=[a-z]:)/i, '');
  return basePath && !isAbsolutePath(path) ? joinContentPath(basePath, path) : path;
}

function isAbsolutePath(path: string): boolean {
  return /^(?:\/|[a-z]:[\\/]|\\\\)/i.test(path);
}

/** Uses the folder's kind of slashes, so that the path equals that in other file lists. */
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
