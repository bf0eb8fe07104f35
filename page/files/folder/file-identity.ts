import { lastPathSegment } from '#page/foundation/file-names.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';

type NamedFile = Pick<PreviewFile, 'name' | 'path' | 'relativePath'>;

/** The file's place in the tree. Some listings name its folder there, others the file itself. */
export function fileTreePath({ name, path, relativePath }: NamedFile): string {
  const plain = (text: string) => text.replaceAll('\\', '/').replace(/^\/+/, '');
  // Outside Windows, a name may contain backslashes.
  if (relativePath && `/${relativePath}`.endsWith(`/${name}`))
    return relativePath.replace(/^\/+/, '');
  const place = plain(relativePath ?? '');
  const plainName = plain(name);
  if (!place) return plainName || plain(path);
  return !plainName || lastPathSegment(place) === plainName ? place : `${place}/${plainName}`;
}

/** Finds a file that another listing may have described differently. */
export function findMatchingFile<File extends NamedFile>(
  files: readonly File[],
  target: NamedFile,
): File | undefined {
  const key = fileTreePath(target).toLowerCase();
  const found =
    files.find(({ path }) => path === target.path) ??
    files.find((file) => fileTreePath(file).toLowerCase() === key);
  if (found || !target.name) return found;
  const namesakes = files.filter(({ name }) => name === target.name);
  return namesakes.length === 1 ? namesakes[0] : undefined;
}
