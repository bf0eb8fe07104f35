import { literalPattern } from '#api/literal-pattern.ts';
import { joinContentPath } from './local-targets.ts';

/** Without a dot, a name may be any word. */
const FILE_NAME = /[^\s/\\]\.\w/;

/** Where a click is meant for something else, and where files are only part of an example. */
const UNLINKED = 'a, button, pre';
/** What the text is drawn into, piece by piece. These pieces must stay whole. */
const DRAWN = '.markdown-body, .markdown-part';

/**
 * Makes links of the files that a text names without linking them. `list` returns their paths in the
 * folder, the newest first.
 */
export async function linkNamedFiles(
  container: HTMLElement,
  folder: string,
  list: () => Promise<string[]>,
  signal: AbortSignal,
): Promise<void> {
  const texts = plainTexts(container).filter(({ data }) => FILE_NAME.test(data));
  if (texts.length === 0) return;
  const paths = await list();
  if (signal.aborted) return;
  const findFiles = fileFinder(texts.map(({ data }) => data).join('\n'), folder, paths);
  for (const text of texts) {
    // From the end, so that the places of the others stay.
    for (const { start, end, path } of findFiles(text.data).reverse()) {
      const name = text.splitText(start);
      const rest = name.splitText(end - start);
      const link = document.createElement('a');
      link.href = '#';
      link.dataset.filePath = joinContentPath(folder, path);
      name.replaceWith(link);
      link.append(name);
      // Firefox gives empty text at the end of code a box of its own.
      if (rest.data === '') rest.remove();
    }
  }
}

function plainTexts(container: HTMLElement): Text[] {
  const walker = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const parent = node.parentElement;
    if (!(node instanceof Text) || parent?.matches(DRAWN) || parent?.closest(UNLINKED)) continue;
    texts.push(node);
  }
  return texts;
}

interface NamedFile {
  start: number;
  end: number;
  path: string;
}

/** Returns a function that finds the files in any part of the text. */
export function fileFinder(
  text: string,
  folder: string,
  paths: string[],
): (part: string) => NamedFile[] {
  const named = new Map<string, string>();
  const mentioned = paths
    .flatMap((path) =>
      writtenForms(path).map((written) => ({ path, written, name: nameOf(written) })),
    )
    .filter(({ name }) => FILE_NAME.test(name) && text.includes(name));
  for (const { path, name } of mentioned) if (!named.has(name)) named.set(name, path);
  // A name alone is that of the file in the folder itself, if there is one.
  for (const { path, written } of mentioned) named.set(written, path);
  if (named.size === 0) return () => [];

  const longestFirst = [...named.keys()].sort((one, other) => other.length - one.length);
  const start = `(?:\\.[\\\\/]|${literal(folder)}[\\\\/])?`;
  const pattern = new RegExp(
    `(?<![\\w.~/\\\\-])${start}(${longestFirst.map(literal).join('|')})(?![\\w/\\\\-]|\\.\\w)`,
    'g',
  );
  return (part) =>
    [...part.matchAll(pattern)].map(({ 0: written, 1: name = '', index }) => ({
      start: index,
      end: index + written.length,
      path: named.get(name.replaceAll('\\', '/')) ?? name,
    }));
}

/** Programs on a Mac name files with "ü" as two characters, but agents write it as one. */
function writtenForms(path: string): string[] {
  const composed = path.normalize();
  return composed === path ? [path] : [path, composed];
}

function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

/** Windows has its own slashes. */
function literal(path: string): string {
  return literalPattern(path).replace(/\\\\|\//g, '[\\\\/]');
}
