/*
 * Joins what a Word document says into one string: a remark on tracked changes, headers, body,
 * notes, comments and footers. Nearly all of it starts from one parsed tree of the main document,
 * and related parts are found through the archive's relations. The tree is shared and not left as
 * it was, because reading the notes turns their references into plain text elements. So comments
 * are read first, then notes, and the body only after both.
 */
import type { Archive } from '#documents/archive.ts';
import { writeListNumber } from '#documents/list-numbers.ts';
import { openWordDocument, type WordDocument } from '#documents/word-document.ts';
import {
  attributeOf,
  childrenOf,
  findAllInside,
  findInside,
  isOn,
  relationOf,
  type XmlElement,
} from '#documents/xml.ts';
import { quoteBriefly } from '../shorten.ts';
import { textOf, visible } from './word-text.ts';

/** Returns all that a Word document says, each of its parts under a heading. */
export async function readWordText(archive: Archive): Promise<string> {
  const document = await openWordDocument(archive);
  const root = await document.read();
  // Must run before the notes are read. Passages are gathered from text elements, and a note's
  // reference becomes one, so a quoted passage would otherwise contain marks such as "[1]".
  const comments = await readComments(archive, document, root);
  const notes = [
    ...(await readNotes(archive, document, root, 'footnote')),
    ...(await readNotes(archive, document, root, 'endnote')),
  ];
  // By now the references carry their marks as text. Read any earlier, the body would lack them.
  const body = textOf(findInside(root, 'body'));
  const [headers, footers] = await Promise.all(
    ['header', 'footer'].map((kind) => readEdges(archive, document, root, kind)),
  );
  // The body gets a heading of its own only if a header or footer has to be told apart from it.
  return [
    ...describeChanges(root),
    ...(headers ?? []).map((text) => `--- Header\n${text}`),
    headers?.length || footers?.length ? `--- Text\n${body}` : body,
    ...notes,
    ...comments,
    ...(footers ?? []).map((text) => `--- Footer\n${text}`),
  ].join('\n');
}

/** A draft looks like a final text otherwise. */
function describeChanges(root: XmlElement): string[] {
  // The keys are the words for the reader, the values the names of elements. A move is counted
  // only where the text arrives, so that it doesn't count twice.
  const kinds = Object.entries({ insertion: 'ins', deletion: 'del', move: 'moveTo' });
  const counts = kinds.flatMap(([kind, name]) => {
    // The others are about the ends of paragraphs, and rows of tables.
    const count = findAllInside(root, name).filter((change) => findInside(change, 'r')).length;
    return count > 0 ? `${count} ${kind}${count === 1 ? '' : 's'}` : [];
  });
  return counts.length > 0
    ? [`(Tracked changes: ${counts.join(', ')}. This is the text with all of them accepted.)`]
    : [];
}

/** Returns the different headers or footers that the pages show. */
async function readEdges(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
  kind: string,
): Promise<string[]> {
  const relations = await archive.relations(name);
  const sections = findAllInside(document, 'sectPr');
  const settings = archive.has('word/settings.xml')
    ? (await archive.readXml('word/settings.xml')).root
    : undefined;
  // The type's attribute may have a prefix, so only the end of its name is compared. References
  // for first or even pages count only if a section or the settings turn such pages on.
  const isShown = ({ attributes }: XmlElement) => {
    const type = Object.entries(attributes).find(([key]) => /(^|:)type$/.test(key))?.[1];
    if (type === 'first') return sections.some((section) => isOn(findInside(section, 'titlePg')));
    return type !== 'even' || isOn(findInside(settings, 'evenAndOddHeaders'));
  };
  // Several sections may refer to the same part. archive.has is passed on without its object, so
  // it must work without "this".
  const parts = sections
    .flatMap((section) => childrenOf(section, `${kind}Reference`))
    .filter(isShown)
    .map((reference) => relations.get(relationOf(reference)) ?? '')
    .filter(archive.has);
  // The first set keeps a shared part from being read twice, the second drops different parts that
  // say the same.
  const texts = await Promise.all(
    [...new Set(parts)].map(async (part) => textOf(await read(part))),
  );
  return [...new Set(texts)].filter(Boolean);
}

/** Returns the notes under their heading, and puts their marks into the text. */
async function readNotes(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
  kind: 'footnote' | 'endnote',
): Promise<string[]> {
  const [part] = await archive.related(name, `${kind}s`);
  if (part === undefined) return [];
  const notes = new Map(
    childrenOf(await read(part), kind).map((note) => [attributeOf(note, 'id'), note]),
  );
  // Numbers follow the order of references in the text, not that of the notes in their part. A
  // reference with its own mark takes no number, so the ones around it are still [1] and [2].
  let count = 0;
  const lines = findVisible(document, `${kind}Reference`).map((reference) => {
    // A reference without a note gives an empty text here, not an error.
    const note = textOf(notes.get(attributeOf(reference, 'id')));
    // Its author has chosen another mark, which is part of both texts.
    if (attributeOf(reference, 'customMarkFollows')) return note;
    count += 1;
    const mark = `[${writeListNumber(count, kind === 'endnote' ? 'lowerRoman' : 'decimal')}]`;
    // Changes the shared tree in place, so that textOf later finds the mark where the reference
    // was.
    Object.assign(reference, { name: 't', text: mark });
    return `${mark} ${note.trim()}`;
  });
  const title = kind === 'footnote' ? 'Footnotes' : 'Endnotes';
  return lines.length > 0 ? [`--- ${title}`, ...lines] : [];
}

async function readComments(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
): Promise<string[]> {
  const [part] = await archive.related(name, 'comments');
  if (part === undefined) return [];
  const passages = readCommented(document);
  const lines = childrenOf(await read(part), 'comment').map((comment) => {
    // Stays empty if the comment's range is missing or holds no text. The line then names just the
    // author.
    const passage = passages.get(attributeOf(comment, 'id'))?.trim();
    const author = attributeOf(comment, 'author') || 'Somebody';
    return `${author}${passage ? ` on ${quoteBriefly(passage)}` : ''}: ${textOf(comment).trim()}`;
  });
  return lines.length > 0 ? ['--- Comments', ...lines] : [];
}

/** Returns the passages to which comments belong, by the ids of these. */
function readCommented(document: XmlElement): Map<string | undefined, string> {
  const passages = new Map<string | undefined, string>();
  // Kept outside the recursion, because a range may start in one paragraph and end in another.
  const open = new Set<string | undefined>();
  const read = (element: XmlElement) => {
    for (const child of visible(element)) {
      if (child.name === 'commentRangeStart') open.add(attributeOf(child, 'id'));
      if (child.name === 'commentRangeEnd') open.delete(attributeOf(child, 'id'));
      const text = child.name === 't' ? child.text : '';
      // Ranges may overlap, so text goes to each open one. If the first spans "ab" and the second
      // starts at "b", they get "ab" and "b".
      for (const id of open) passages.set(id, (passages.get(id) ?? '') + text);
      read(child);
    }
  };
  read(document);
  return passages;
}

/**
 * Goes through visible elements only, so a reference in deleted text gets neither a number nor a
 * line.
 */
function findVisible(element: XmlElement, name: string): XmlElement[] {
  return visible(element).flatMap((child) =>
    child.name === name ? child : findVisible(child, name),
  );
}
