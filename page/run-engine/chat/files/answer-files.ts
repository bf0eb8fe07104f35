/*
 * Finds the files that an answer names in its text, and merges entries that describe the same
 * file. extractAnswerFiles matches paths, keeps those with a known extension and, where it can,
 * turns project paths into backend addresses. In mergeTaskFiles, sameTaskFile decides whether two
 * entries belong together and mergeFile which values survive. The comparison rests on keyOf, which
 * brings disk paths and served addresses into one form.
 */
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import type { TaskFileEntry } from '../task/task-types.ts';
import { normalizePath } from './changed-files.ts';

const ANSWER_FILE_EXTENSIONS = new Set(
  'csv doc docx gif htm html jpeg jpg json log md pdf png ppt pptx svg tsv txt webp xls xlsx xml zip'.split(
    ' ',
  ),
);

/** Some models write "sandbox:" before an absolute path. */
const SANDBOX = /(?<![\w+.-])sandbox:(?=[/\\]|[a-z]:[/\\])/gi;
/**
 * Up to an extension, or to the end of what can't be a file, so that the search goes on behind it: a long
 * text of slashes would take minutes.
 */
const PATH =
  /(?<![A-Za-z0-9:/\\])(?:[A-Za-z]:)?[/\\][^\s`'"<>|*]+?(?:(\.[A-Za-z0-9]{1,12})(?=\.?(?:$|[\s`"'<>|*),;:\]}]))|(?=$|[\s`'"<>|*]))/g;

/** Finds files that a final answer mentions by path. */
export function extractAnswerFiles(
  text: string,
  projectId: string,
  email: string | null,
  backendUrl: string,
): TaskFileEntry[] {
  const files = new Map<string, TaskFileEntry>();
  const plainText = text.replace(SANDBOX, '');
  for (const { 0: match, 1: extension, index } of plainText.matchAll(PATH)) {
    if (!extension) continue;
    const path = normalizePath(match);
    const name = lastPathSegment(path);
    const type = extensionOf(name);
    const isPath = !path.startsWith('//') && !path.includes('://');
    if (!isPath || !ANSWER_FILE_EXTENSIONS.has(type)) continue;
    const relativePath = pathInProject(path, projectId);
    // "../a.md" doesn't mean "/a.md".
    if (!relativePath && plainText[index - 1] === '.') continue;
    const key = relativePath ?? path;
    if (files.has(key)) continue;
    // Without a backend address, an email or a path inside a project, the entry keeps its disk
    // path and isn't marked as remote.
    const isServed = backendUrl && email && relativePath;
    const query =
      isServed && new URLSearchParams({ path: relativePath, project_id: projectId, email });
    files.set(key, {
      name,
      type,
      path: query ? `${backendUrl.replace(/\/$/, '')}/files/stream?${query}` : path,
      relativePath,
      isRemote: Boolean(query),
    });
  }
  return [...files.values()];
}

function pathInProject(path: string, projectId: string): string | undefined {
  // For project p1, /out/project_p1/notes/a.md gives notes/a.md. Joining puts back a later folder
  // of the same name; an empty result falls through to whatever project folder the path names.
  const own = path.split(`/project_${projectId}/`).slice(1).join(`/project_${projectId}/`);
  return own || path.match(/\/project_[^/]+\/(.+)/)?.[1];
}

/** Makes one entry of all that is said about a file. */
export function mergeTaskFiles(given: TaskFileEntry[]): TaskFileEntry[] {
  const files: TaskFileEntry[] = [];
  for (const added of given) {
    const index = files.findIndex((file) => sameTaskFile(file, added));
    const known = files[index];
    if (known) files[index] = mergeFile(known, added);
    else files.push(added);
  }
  return files;
}

function mergeFile(known: TaskFileEntry, added: TaskFileEntry): TaskFileEntry {
  const isNowServed = added.isRemote && !known.isRemote;
  // True for a known X:/out/a.md and an added /out/a.md: the added values then replace the known
  // ones.
  const isOnDrive =
    normalizePath(known.path).toLowerCase() === `x:${normalizePath(added.path)}`.toLowerCase();
  if (isNowServed || isOnDrive) return { ...known, ...added };
  // Otherwise the first entry wins and a later one only fills gaps in these four fields. A size of
  // 0 is kept, because ?? replaces only null and undefined.
  return {
    ...known,
    artifactChange: known.artifactChange ?? added.artifactChange,
    relativePath: known.relativePath ?? added.relativePath,
    size: known.size ?? added.size,
    modifiedAt: known.modifiedAt ?? added.modifiedAt,
  };
}

function sameTaskFile(a: TaskFileEntry, b: TaskFileEntry): boolean {
  const [relativeA, relativeB] = [keyOf(a.relativePath), keyOf(b.relativePath)];
  const [pathA, pathB] = [keyOf(a.path), keyOf(b.path)];
  // Names decide only when neither side has any path, so two files called a.md in different
  // folders stay apart.
  if (!relativeA && !relativeB && !pathA && !pathB) return keyOf(a.name) === keyOf(b.name);
  return (
    (relativeA !== '' && relativeA === relativeB) ||
    (pathA !== '' && pathA === pathB) ||
    endsWithPath(pathB, relativeA) ||
    endsWithPath(pathA, relativeB)
  );
}

function endsWithPath(path: string, end: string): boolean {
  // The slash makes the match start at a folder border: a.md fits /out/a.md but not /out/ba.md.
  return end !== '' && (path === end || path.endsWith(`/${end.replace(/^\//, '')}`));
}

/** Identifies a served file by the path in its address. */
function keyOf(value: string | undefined): string {
  const text = normalizePath(value);
  // An address ending in stream?path=notes%2Fa.md becomes notes/a.md, since URLSearchParams
  // decodes the value.
  const query = text.includes('?') ? new URLSearchParams(text.slice(text.indexOf('?'))) : undefined;
  const path = query?.get('path') ? normalizePath(query.get('path')) : text;
  return path.replace(/^x:(?=\/)/i, '').toLowerCase();
}
