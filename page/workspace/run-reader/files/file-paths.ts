import { joinPath, lastPathSegment } from '#page/foundation/file-names.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { decodeTarget } from '#page/kit/markdown/decode-target.ts';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';

/** In a name such as "Note: tea.md", a blank follows. */
const SCHEME = /^[a-z][a-z\d+.-]*:(?!\s)/i;

/** Returns null for a path that could lead out of its folder. */
export function normalizeRelativePath(text: string | undefined): string | null {
  const path = (text ?? '')
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\.\/+/, '');
  if (!path || path.startsWith('/') || SCHEME.test(path)) return null;
  const segments = path.split('/').filter((segment) => segment && segment !== '.');
  return segments.length > 0 && segments.every(isName) ? segments.join('/') : null;
}

/** Checks the decoded name too, because the path may be decoded when it is opened. */
function isName(segment: string): boolean {
  const name = decodeTarget(segment);
  return name !== '.' && name !== '..' && !/[/\\\0]/.test(name);
}

/** Identifies a file among those of its run. */
export function runFileKey({ artifactId, relativePath, path, name }: TaskFileEntry): string {
  return artifactId || relativePath || path || name;
}

export function resolveLocalFilePath(
  root: string | null | undefined,
  path: string | undefined,
): string {
  const folder = (root ?? '').trim();
  const relative = normalizeRelativePath(path);
  const isAddress = SCHEME.test(folder) && !/^[a-z]:[\\/]/i.test(folder);
  return folder && relative && !isAddress ? joinPath(folder, relative) : '';
}

export function fileDisplayPath({ name, path, relativePath }: TaskFileEntry): string {
  const relative = normalizeRelativePath(relativePath);
  const shownName = name.trim();
  if (relative) {
    const plainName = shownName.replaceAll('\\', '/').replace(/^\.\/+/, '');
    const isNamed = !plainName || plainName === lastPathSegment(relative);
    return isNamed ? relative : `${relative}/${plainName}`;
  }
  const [place = ''] = path.replaceAll('\\', '/').split(/[?#]/);
  return shownName || lastPathSegment(place) || translate('chat.timeline-file');
}
