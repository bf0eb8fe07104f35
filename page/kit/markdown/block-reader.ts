import { Lexer, type Marked, type Token, type TokensList } from 'marked';

/** A part of a text that is rendered independently. */
export interface MarkdownBlock {
  html: string;
}

/** What `[name]` stands for, by name. */
type Definitions = TokensList['links'];

interface ReadBlock extends MarkdownBlock {
  source: string;
  /** Where it ends in the whole text. */
  end: number;
  definitions: Definitions;
}

/**
 * The last blocks, this many, may still change with the text that follows: a list can continue after a
 * blank line, and "- -" may turn out to be a rule.
 */
const UNFINISHED_BLOCKS = 2;

/** An unclosed HTML element ends after this many characters, or the rest would become one block. */
const LONGEST_OPEN_ELEMENT = 20_000;

/** Elements that may hold Markdown between blank lines. */
const CONTAINER_TAG =
  /<(\/?)(?:article|blockquote|center|details|div|dl|figure|ol|section|table|ul)\b/gi;

/**
 * Reads a growing text. Finished blocks stay the same objects from call to call, and only what follows
 * them is parsed again.
 */
export function createBlockReader(parser: Marked): (text: string) => readonly MarkdownBlock[] {
  let lastText = '';
  let blocks: ReadBlock[] = [];
  let definitions: Definitions = {};

  return (text) => {
    const source = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
    const known = commonLength(lastText, source);
    const kept = blocks.filter(({ end }) => end <= known).slice(0, -UNFINISHED_BLOCKS);
    const start = kept.at(-1)?.end ?? 0;

    const lexer = new Lexer(parser.defaults);
    // The first definition of a name counts.
    for (const block of kept.toReversed()) Object.assign(lexer.tokens.links, block.definitions);
    const tail = splitTokens(lexer.lex(source.slice(start)));
    const redefined = differingNames(definitions, lexer.tokens.links);
    definitions = lexer.tokens.links;

    const finished = kept.map((block) =>
      mentions(block.source, redefined)
        ? { ...block, html: parser.parser(relex(parser, block.source, definitions)) }
        : block,
    );
    let end = start;
    const rest = tail.map((tokens, index): ReadBlock => {
      const blockSource = tokens.map(({ raw }) => raw).join('');
      end += blockSource.length;
      const html = parser.parser(tokens);
      const last = blocks[kept.length + index];
      // Reuse the object, so that it isn't rendered again.
      if (last?.end === end && last.source === blockSource && last.html === html) return last;
      return { source: blockSource, end, html, definitions: definitionsIn(parser, tokens) };
    });
    lastText = source;
    blocks = [...finished, ...rest];
    return blocks;
  };
}

/** The length of the beginning that both texts share. */
export function commonLength(one: string, other: string): number {
  if (other.startsWith(one)) return one.length;
  let length = 0;
  while (length < one.length && one[length] === other[length]) length++;
  return length;
}

/** Splits at blank lines, except inside an HTML element. */
function splitTokens(tokens: Token[]): Token[][] {
  const groups: Token[][] = [];
  let group: Token[] = [];
  let length = 0;
  let openElements = 0;
  for (const token of tokens) {
    group.push(token);
    length += token.raw.length;
    if (token.type === 'html') openElements = countOpenElements(token.raw, openElements);
    const isAtBlankLine = token.type === 'space' || /\n[ \t]*\n$/.test(token.raw);
    if (!isAtBlankLine || (openElements > 0 && length < LONGEST_OPEN_ELEMENT)) continue;
    groups.push(group);
    group = [];
    length = 0;
    openElements = 0;
  }
  if (group.length > 0) groups.push(group);
  return groups;
}

function countOpenElements(html: string, before: number): number {
  let open = before;
  for (const [, slash] of html.matchAll(CONTAINER_TAG)) {
    open = slash ? Math.max(0, open - 1) : open + 1;
  }
  return open;
}

function relex(parser: Marked, source: string, definitions: Definitions): Token[] {
  const lexer = new Lexer(parser.defaults);
  Object.assign(lexer.tokens.links, definitions);
  return lexer.lex(source);
}

function definitionsIn(parser: Marked, tokens: Token[]): Definitions {
  const found: Definitions = {};
  void parser.walkTokens(tokens, (token) => {
    if (token.type === 'def') found[token.tag] ??= { href: token.href, title: token.title };
  });
  return found;
}

function differingNames(one: Definitions, other: Definitions): Set<string> {
  const names = Object.keys({ ...one, ...other });
  return new Set(
    names.filter(
      (name) => one[name]?.href !== other[name]?.href || one[name]?.title !== other[name]?.title,
    ),
  );
}

function mentions(source: string, names: Set<string>): boolean {
  if (names.size === 0) return false;
  for (const [, name = ''] of source.matchAll(/(?<!\\)\[((?:\\.|[^[\]\\])+)\]/g)) {
    if (names.has(name.toLowerCase().replace(/\s+/g, ' '))) return true;
  }
  return false;
}
