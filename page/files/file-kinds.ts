/*
 * Sorts files into broad kinds by the extension of their name, and picks an icon for each kind.
 * The lists of extensions are turned into one lookup map when the module loads, so a query costs a
 * single map access. The icon lookup builds on the kind lookup, and that builds on the extension.
 */
import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileJson,
  FileMusic,
  FileSpreadsheet,
  FileText,
  FileVideo,
  type LucideIcon,
} from 'lucide-react';
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';

export type FileKind =
  'image' | 'audio' | 'video' | 'archive' | 'json' | 'code' | 'spreadsheet' | 'document' | 'text';

const EXTENSIONS: Record<FileKind, string> = {
  image: 'png jpg jpeg gif bmp webp svg ico heic avif',
  audio: 'mp3 wav ogg flac aac m4a wma opus m4b aiff alac',
  video: 'mp4 webm mov avi mkv flv wmv m4v mpg mpeg 3gp ogv',
  archive: 'zip rar 7z tar gz bz2 xz tgz lz4 zst',
  json: 'json jsonl jsonc',
  code: 'js mjs cjs ts tsx jsx py java go rs cpp cc cxx c h hpp cs php rb swift kt kts sql vue svelte wasm ps1 bat cmd gradle cmake make dockerfile html htm xml css scss sass less yaml yml',
  spreadsheet: 'xls xlsx csv ods tsv',
  document: 'pdf doc docx odt ppt pptx odp key pages rtf',
  text: 'txt md markdown log rst adoc tex',
};

/**
 * Turns the table round, from extension to kind. An extension listed under two kinds would end up
 * with the later one.
 */
const KINDS = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as FileKind]),
  ),
);

const ICONS: Record<FileKind, LucideIcon> = {
  image: FileImage,
  audio: FileMusic,
  video: FileVideo,
  archive: FileArchive,
  json: FileJson,
  code: FileCode,
  spreadsheet: FileSpreadsheet,
  document: File,
  text: FileText,
};

type NamedFile = Pick<PreviewFile, 'name' | 'path'>;

/** The lower-case extension. What a listing calls the type isn't reliable enough to choose a viewer. */
export function getFileType({ name, path }: NamedFile): string {
  // The name wins if there is one. Otherwise `/a/b.png?x=1` is cut to `/a/b.png`, and its last
  // segment `b.png` gives the extension.
  return extensionOf(name || lastPathSegment(path.split(/[?#]/)[0] ?? ''));
}

export function fileKind(file: NamedFile): FileKind | undefined {
  return KINDS.get(getFileType(file));
}

export function fileIconFor(file: NamedFile): LucideIcon {
  // An unknown extension gets the plain file icon, though `fileKind` itself answers undefined for
  // it.
  return ICONS[fileKind(file) ?? 'document'];
}
