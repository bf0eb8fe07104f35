import { raise } from './text-looks.ts';
import { attributeOf, childrenOf, type XmlElement } from './xml.ts';

/** Deleted text, and looks. */
const NO_TEXT = new Set(['del', 'moveFrom', 'rPr', 'ctrlPr']);
/** A sign, a number or a name, also with a power, or what already stands in brackets. */
const SINGLE = /^(.|([\d.,]+|\p{L}+)[\p{No}⁺⁻]*|\([^()]*\))?$/u;
const WHOLE_NUMBER = /^[-−–+]?\d+$/;
const PRIMES = /^['′″‴°*∗†]+$/;
const FIRST_LOW_DIGIT = '₀'.charCodeAt(0);

/** Writes an equation in one line, as in "x² = (a+b)/2". `before` is what stands there before it. */
export function readEquation(element: XmlElement, before = ''): string {
  const parts = [before];
  let isAfterText = false;
  for (const child of element.children) {
    const part = readPart(child);
    if (!part) continue;
    // Two and a half isn't "21/2", and what follows a power doesn't belong to it.
    const isApart = (!isAfterText || child.name === 'f') && /^[\p{L}\p{N}]/u.test(part);
    if (isApart && /[\p{L}\d]$/u.test(parts.at(-1) ?? '')) parts.push(' ');
    parts.push(part);
    isAfterText = child.name === 'r';
  }
  return parts.slice(1).join('');
}

function readPart(element: XmlElement): string {
  const { name } = element;
  const texts = (part: string) => childrenOf(element, part).map((child) => readEquation(child));
  const text = (part: string) => texts(part).join('');
  /** Such as the sign of a sum. */
  const sign = (kind: string, usual: string) =>
    attributeOf(childrenOf(childrenOf(element, `${name}Pr`)[0], kind)[0]) ?? usual;
  if (NO_TEXT.has(name)) return '';
  switch (name) {
    case 't':
      return element.text;
    case 'f':
      return (
        inBrackets(text('num')) +
        (sign('type', '') === 'noBar' ? '¦' : '/') +
        inBrackets(text('den'))
      );
    case 'sSub':
    case 'sSup':
    case 'sSubSup':
      return inBrackets(text('e')) + lower(text('sub')) + lift(text('sup'));
    case 'sPre':
      return lower(text('sub')) + lift(text('sup')) + text('e');
    case 'limLow':
    case 'limUpp':
      return text('e') + (name === 'limLow' ? lower : lift)(text('lim'));
    case 'nary':
      return `${sign('chr', '∫')}${lower(text('sub'))}${lift(text('sup'))} ${text('e')}`;
    case 'rad':
      return `${raise(text('deg'))}√${inBrackets(text('e'))}`;
    case 'func':
      return `${text('fName')} ${text('e')}`;
    case 'd':
      return sign('begChr', '(') + texts('e').join(sign('sepChr', '|')) + sign('endChr', ')');
    case 'acc':
      return text('e') + sign('chr', '\u0302');
    case 'eqArr':
      return texts('e').join('; ');
    case 'm':
      return childrenOf(element, 'mr').map(readPart).join('; ');
    case 'mr':
      return texts('e').join(', ');
    default:
      return readEquation(element);
  }
}

const inBrackets = (text: string) => (SINGLE.test(text) ? text : `(${text})`);

function lift(text: string): string {
  if (!text || PRIMES.test(text)) return text;
  return WHOLE_NUMBER.test(text) ? raise(text) : `^${inBrackets(text)}`;
}

function lower(text: string): string {
  if (!/^\d+$/.test(text)) return text && `_${inBrackets(text)}`;
  return text.replace(/\d/g, (digit) => String.fromCharCode(FIRST_LOW_DIGIT + Number(digit)));
}
