import { RAISED_DIGITS, raise } from '#documents/text-looks.ts';
import { findAll, isText, type PageNode } from './page-node.ts';

/** Finds what `asDrawn` adds. */
export const DRAWN = new RegExp(`~~|[${RAISED_DIGITS}]`);

/** Shows what is struck out, and raised digits. */
export function asDrawn(node: PageNode): string {
  const text = withRaisedDigits(node);
  return node.isStruck ? strike(text) : text;
}

const withRaisedDigits = ({ name, isRaised }: PageNode) => (isRaised ? raise(name) : name);

const strike = (text: string) => text.replace(/\S(.*\S)?/s, '~~$&~~');
/** What is struck out as one can be several texts. */
export const joinStruck = (text: string) => text.replace(/~~(\s*)~~/g, '$1');

export const nameAsDrawn = (node: PageNode) => joinStruck(nameMadeOf(node, asDrawn));

/** Returns the name for users. The cents of a price would run into the rest of it. */
export const nameToShow = (node: PageNode) => nameMadeOf(node, withRaisedDigits);

/** Most names are made of the texts inside. */
function nameMadeOf(node: PageNode, draw: (text: PageNode) => string): string {
  if (!node.name) return node.label ?? '';
  const texts = findAll(node, isText);
  if (!texts.some((text) => draw(text) !== text.name)) return node.name;
  let done = '';
  let rest = node.name;
  for (const one of texts) {
    const text = one.name.trim();
    const at = rest.indexOf(text);
    if (at < 0) continue;
    done += rest.slice(0, at) + draw(one).trim();
    rest = rest.slice(at + text.length);
  }
  return done + rest;
}
