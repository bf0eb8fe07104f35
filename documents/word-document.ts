import type { Archive } from './archive.ts';
import { readEquation } from './equations.ts';
import { type Counts, createNumbering } from './word-numbering.ts';
import { createStyleFinder, strikeByStyles } from './word-styles.ts';
import {
  attributeOf,
  childrenOf,
  findAllInside,
  findInside,
  isOn,
  type XmlElement,
} from './xml.ts';

export type WordDocument = Awaited<ReturnType<typeof openWordDocument>>;

/**
 * Opens a Word document. In the parts that `read` returns, the automatic numbers of paragraphs belong to their
 * text, equations are texts, and what is struck out twice or by its style is struck out.
 */
export async function openWordDocument(archive: Archive) {
  const [name = 'word/document.xml'] = await archive.related('', 'officeDocument');
  const [numbering, styles] = await Promise.all(
    ['numbering', 'styles'].map(async (kind) => {
      const [part] = await archive.related(name, kind);
      return part === undefined ? undefined : (await archive.readXml(part)).root;
    }),
  );
  const findStyles = createStyleFinder(styles);
  const countParagraph = createNumbering(numbering, styles, findStyles);

  function addNumbers(element: XmlElement, counts: Counts): void {
    if (element.name === 'p') addNumber(element, counts);
    if (element.name !== 'AlternateContent') {
      for (const child of element.children) addNumbers(child, counts);
      return;
    }
    // Each holds the same paragraphs, for another generation of programs.
    const before = structuredClone(counts);
    element.children.forEach((version, index) => {
      addNumbers(version, index === 0 ? counts : structuredClone(before));
    });
  }

  function addNumber(paragraph: XmlElement, counts: Counts): void {
    const [properties] = childrenOf(paragraph, 'pPr');
    // A number looks like the mark at the end of its paragraph.
    const looks = childrenOf(properties, 'rPr');
    if (findInside(looks[0], 'del') || findInside(looks[0], 'moveFrom')) return;
    const number = countParagraph(properties, counts);
    if (!number) return;
    const prefix = paragraph.tag.slice(0, -1);
    const run = createRun(prefix, number, looks);
    paragraph.children.splice(properties ? paragraph.children.indexOf(properties) + 1 : 0, 0, run);
  }

  return {
    name,
    async read(part = name): Promise<XmlElement> {
      const { root } = await archive.readXml(part);
      addNumbers(root, { numbers: new Map(), restarted: new Set() });
      writeEquations(root);
      strikeByStyles(root, findStyles);
      for (const setting of findAllInside(root, 'dstrike')) {
        Object.assign(setting, { name: 'strike', tag: setting.tag.replace('dstrike', 'strike') });
      }
      return root;
    },
  };
}

function createRun(prefix: string, text: string, looks: XmlElement[] = []): XmlElement {
  const attributes = { 'xml:space': 'preserve' };
  const content = { name: 't', tag: `${prefix}t`, attributes, children: [], text };
  return { name: 'r', tag: `${prefix}r`, attributes: {}, children: [...looks, content], text: '' };
}

/** `before` is what the paragraph says before this element. Returns what it says before the next one. */
function writeEquations(element: XmlElement, prefix = '', before = ''): string {
  const isParagraph = element.name === 'p';
  const ofRuns = isParagraph ? element.tag.slice(0, -1) : prefix;
  let last = isParagraph ? '' : before;
  for (const [index, child] of element.children.entries()) {
    if (child.name === 'oMath') {
      last = readEquation(child, last);
      element.children[index] = createRun(ofRuns, last);
    } else {
      last = child.name === 't' ? child.text : writeEquations(child, ofRuns, last);
    }
  }
  return last;
}

/** Returns what is chosen in a list of an older form. */
export function chosenIn(list: XmlElement): string {
  const choice = findInside(list, 'result') ?? findInside(list, 'default');
  return attributeOf(childrenOf(list, 'listEntry')[Number(attributeOf(choice) ?? 0)]) ?? '';
}

/** Whether Word only shows this run on request. The mark between a heading and its text doesn't hide a number. */
export function isHidden(run: XmlElement): boolean {
  const [looks] = childrenOf(run, 'rPr');
  return isOn(childrenOf(looks, 'vanish')[0]) && !isOn(childrenOf(looks, 'specVanish')[0]);
}
