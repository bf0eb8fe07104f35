import { extname } from 'node:path';
import { readArchive } from '../../library/archive.ts';

/** Returns the text of an office document or a PDF, or null for any other file. */
export async function readDocument(path: string, bytes: Buffer): Promise<string | null> {
  switch (extname(path).toLowerCase()) {
    case '.pdf': {
      const { extractText } = await import('unpdf');
      const { text } = await extractText(new Uint8Array(bytes), { mergePages: false });
      return text.map((page, index) => `--- Page ${index + 1}\n${page}`).join('\n');
    }
    case '.docx': {
      const { extractRawText } = await import('mammoth');
      return (await extractRawText({ buffer: bytes })).value.replace(/\n{3,}/g, '\n\n');
    }
    case '.pptx':
      return readSlides(await readParts(bytes));
    case '.xlsx':
      return readSheets(await readParts(bytes));
    default:
      return null;
  }
}

/** The parsed XML files in a document, by path. */
type Parts = Map<string, unknown>;

async function readParts(bytes: Buffer): Promise<Parts> {
  const { XMLParser } = await import('fast-xml-parser');
  const parser = new XMLParser({
    ignoreAttributes: false,
    attributeNamePrefix: '@',
    removeNSPrefix: true,
    parseTagValue: false,
    trimValues: false,
    htmlEntities: true,
  });
  const parts: Parts = new Map();
  for (const { path, read } of await readArchive(bytes)) {
    if (path.endsWith('.xml')) parts.set(path, parser.parse(await read()));
  }
  return parts;
}

function readSlides(parts: Parts): string {
  return numberedParts(parts, /^ppt\/slides\/slide(\d+)\.xml$/)
    .map(([number, xml]) => {
      const paragraphs = elementsOf(xml, 'p').map((paragraph) => textOf(paragraph));
      return [`--- Slide ${number}`, ...paragraphs.filter(Boolean)].join('\n');
    })
    .join('\n');
}

/** Returns the rows of all sheets, with tabs between the cells. */
function readSheets(parts: Parts): string {
  const strings = elementsOf(parts.get('xl/sharedStrings.xml'), 'si').map(textOf);
  const names = elementsOf(parts.get('xl/workbook.xml'), 'sheet').map(
    (sheet) => (sheet as Record<string, string>)['@name'],
  );
  return numberedParts(parts, /^xl\/worksheets\/sheet(\d+)\.xml$/)
    .map(([number, xml], index) => {
      const rows = elementsOf(xml, 'row').map((row) => {
        const cells: string[] = [];
        for (const cell of elementsOf(row, 'c') as Record<string, string>[]) {
          // The file leaves out empty cells.
          const column = columnOf(cell['@r'] ?? '') ?? cells.length;
          while (cells.length < Math.min(column, 1000)) cells.push('');
          cells.push(cell['@t'] === 's' ? (strings[Number(cell.v)] ?? '') : textOf(cell));
        }
        return cells.join('\t');
      });
      return [`--- Sheet ${names[index] ?? number}`, ...rows].join('\n');
    })
    .join('\n');
}

function columnOf(reference: string): number | null {
  const letters = /^[A-Z]+/.exec(reference)?.[0];
  if (!letters) return null;
  return [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}

function numberedParts(parts: Parts, name: RegExp): [number: number, xml: unknown][] {
  return [...parts]
    .flatMap(([path, xml]): [number, unknown][] => {
      const number = name.exec(path)?.[1];
      return number ? [[Number(number), xml]] : [];
    })
    .sort(([a], [b]) => a - b);
}

/** Returns all elements with this name, at any depth, in document order. */
function elementsOf(node: unknown, name: string): unknown[] {
  if (Array.isArray(node)) return node.flatMap((one) => elementsOf(one, name));
  if (typeof node !== 'object' || node === null) return [];
  return Object.entries(node).flatMap(([key, value]) =>
    key === name ? [value].flat() : elementsOf(value, name),
  );
}

function textOf(node: unknown): string {
  if (typeof node === 'string') return node.trim() ? node : '';
  if (Array.isArray(node)) return node.map(textOf).join('');
  if (typeof node !== 'object' || node === null) return '';
  const { t, v, '#text': text } = node as Record<string, unknown>;
  const own = t ?? v ?? text;
  if (own !== undefined) return textValue(own);
  return Object.entries(node)
    .filter(([key]) => !key.startsWith('@'))
    .map(([, value]) => textOf(value))
    .join('');
}

function textValue(node: unknown): string {
  if (Array.isArray(node)) return node.map(textValue).join('');
  if (typeof node === 'object' && node !== null) {
    return textValue((node as Record<string, unknown>)['#text'] ?? '');
  }
  return String(node);
}
