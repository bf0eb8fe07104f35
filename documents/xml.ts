import { XMLParser } from 'fast-xml-parser';

export interface XmlElement {
  /** Without the namespace prefix, which differs between programs. */
  name: string;
  /** The name with its prefix. */
  tag: string;
  attributes: Record<string, string | undefined>;
  children: XmlElement[];
  /** Its own text, without that of its children. */
  text: string;
}

type ParsedNode = Record<string, ParsedNode[]> & {
  ':@'?: Record<string, string>;
  '#text'?: string;
};

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  parseTagValue: false,
  trimValues: false,
  ignoreDeclaration: true,
  ignorePiTags: true,
  // Without this, numeric character references aren't decoded.
  htmlEntities: true,
});

export function parseXml(text: string): XmlElement {
  const document = { name: '', tag: '', attributes: {}, children: [], text: '' };
  addNodes(document, parser.parse(text));
  const [root] = document.children;
  if (!root) throw new Error('The document has an empty part');
  return root;
}

function addNodes(parent: XmlElement, nodes: ParsedNode[]): void {
  for (const node of nodes) {
    if (node['#text'] !== undefined) {
      parent.text += node['#text'];
      continue;
    }
    const tag = Object.keys(node).find((key) => key !== ':@');
    if (tag === undefined) continue;
    const element: XmlElement = {
      name: tag.slice(tag.indexOf(':') + 1),
      tag,
      attributes: node[':@'] ?? {},
      children: [],
      text: '',
    };
    parent.children.push(element);
    addNodes(element, node[tag] ?? []);
  }
}

export function writeXml({ tag, attributes, children, text }: XmlElement): string {
  const written = Object.entries(attributes).map(
    ([name, value = '']) => ` ${name}="${asText(value)}"`,
  );
  return `<${tag}${written.join('')}>${asText(text)}${children.map(writeXml).join('')}</${tag}>`;
}

const asText = (text: string) =>
  text.replace(/[&<>"\t\r\n]/g, (character) => `&#${character.charCodeAt(0)};`);

export function childrenOf(element: XmlElement | undefined, name: string): XmlElement[] {
  return element?.children.filter((child) => child.name === name) ?? [];
}

/** Finds the first descendant with this name. */
export function findInside(element: XmlElement | undefined, name: string): XmlElement | undefined {
  for (const child of element?.children ?? []) {
    const found = child.name === name ? child : findInside(child, name);
    if (found) return found;
  }
  return undefined;
}

/** Finds all descendants with this name, except in what was written a second time for older programs. */
export function findAllInside({ children }: XmlElement, name: string): XmlElement[] {
  return children.flatMap((child) => {
    if (child.name === name) return child;
    return child.name === 'Fallback' ? [] : findAllInside(child, name);
  });
}

/** Returns an attribute whose name has a prefix. */
export function attributeOf(element: XmlElement | undefined, name = 'val'): string | undefined {
  const key = Object.keys(element?.attributes ?? {}).find((key) => key.endsWith(`:${name}`));
  return element?.attributes[key ?? ''];
}

/** Returns the id with which an element refers to another part of the document. */
export function relationOf(element: XmlElement, name = 'id'): string {
  return attributeOf(element, name) ?? '';
}

/** Whether a setting is on. One without a value is. */
export function isOn(setting: XmlElement | undefined): boolean {
  return setting !== undefined && !['0', 'false', 'off'].includes(attributeOf(setting) ?? '');
}
